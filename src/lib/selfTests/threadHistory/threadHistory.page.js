import { commandInput, press, pressKey, shownText } from '../frame/screen.page.js'
import {
  buttonLabelled,
  buttonReading,
  chatRowOf,
  judged,
  need,
  one,
  showChats,
  shows,
  waitFor,
  withExactText,
} from '../frame/steps.page.js'

/**
 * @typedef {{ projectId: string, activeTitle: string, archivedTitle: string, needle: string }} History
 * @param {History & { triesCommandCenter: boolean }} history
 */
export const browseHistory = history =>
  judged(1800, async () => {
    await waitFor(() => {
      showChats()
      return window.tarquen && withExactText(history.activeTitle)
    })
    needBridge()
    await haveSidebarOpen()
    const listed = await listChats(history)
    await openSavedChat(history, listed.activeThreadId)
    await showArchivedChat(history)

    await closeSidebar()
    if (history.triesCommandCenter) await openCommandCenter()
    await reopenSidebar(history)
    return {
      ...listed,
      diskPersistenceOk: true,
      initialEmptyOk: true,
      selectionHydratedOk: true,
      archiveToggleOk: true,
      sidebarToggleOk: true,
      collapsedCommandOk: history.triesCommandCenter || null,
    }
  })

async function haveSidebarOpen() {
  if (await waitFor(isSidebarOpen, 100, 3000)) return
  toggleSidebar()
  need(await waitFor(isSidebarOpen, 100), 'sidebar did not open at desktop width', {
    sidebarState: sidebarState(),
    innerWidth,
  })
}

/** @param {History} history */
async function listChats({ projectId, activeTitle, archivedTitle }) {
  const initialThreads = await needBridge().listThreads(projectId)
  const [active, archived] = [activeTitle, archivedTitle].map(wanted =>
    initialThreads.find(({ title }) => title === wanted),
  )
  const activeThreadId = need(active, 'active saved thread missing from listThreads', { initialThreads }).id
  need(archived?.archivedAt, 'archived saved thread missing from listThreads', { initialThreads })
  return { activeThreadId, archivedThreadId: archived?.id, listedThreads: initialThreads.length }
}

/** @param {History} history @param {string} threadId */
async function openSavedChat({ projectId, activeTitle, needle }, threadId) {
  need(!shows(needle), 'saved thread body appeared before selecting history row')
  chatRowOf(need(withExactText(activeTitle), 'active saved thread did not render in sidebar')).click()
  await waitFor(() => shows(needle), 200)
  const loaded = await needBridge().loadThread(projectId, threadId)
  const isSaved = loaded?.messages.some(({ text }) => text?.includes(needle))
  need(isSaved, 'loadThread did not return saved messages', { loaded })
  need(shows(needle), 'clicking saved thread did not hydrate messages')
}

/** @param {History} history */
async function showArchivedChat({ archivedTitle }) {
  need(!shows(archivedTitle), 'archived thread visible before archive toggle')
  need(one('button[title="More"]'), 'project history menu button missing').click()
  const action = await waitFor(() => buttonReading('Show archived chats (1)'), 100)
  need(press(action), 'show archived chats action unavailable')
  need(await waitFor(() => shows(archivedTitle), 150), 'archived thread did not render after history toggle')
}

async function closeSidebar() {
  need(toggleSidebar(), 'sidebar toggle button missing')
  need(await waitFor(isSidebarClosed, 100), 'sidebar did not collapse', { sidebarState: sidebarState() })
}

async function openCommandCenter() {
  pressKey('k', { metaKey: true })
  need(await waitFor(commandInput, 100), 'command center did not open while sidebar was collapsed')
  need(shows('Action'), 'collapsed command center opened without command actions')
  pressKey('Escape')
  await waitFor(() => !commandInput(), 100)
}

/** @param {History} history */
async function reopenSidebar({ activeTitle }) {
  const listsChat = () => shownText(sidebar()).includes(activeTitle)
  toggleSidebar()
  await waitFor(() => isSidebarOpen() && listsChat(), 100)
  need(isSidebarOpen(), 'sidebar did not reopen', { sidebarState: sidebarState() })
  need(listsChat(), 'sidebar did not restore history text')
}

const needBridge = () => need(window.tarquen, 'tarquen bridge did not load')

const sidebar = () => one('.sidebar-shell')
const sidebarState = () => sidebar()?.dataset.sidebarState ?? null

function isSidebarOpen() {
  const shell = sidebar()
  return shell && sidebarState() === 'open' && shell.ariaHidden !== 'true' && shell.offsetWidth > 40
}

function isSidebarClosed() {
  const shell = sidebar()
  return shell && (sidebarState() === 'closed' || shell.ariaHidden === 'true' || shell.offsetWidth < 4)
}

/** The button reacts when it is pressed, not to the click. Returns the button. */
function toggleSidebar() {
  const toggle = buttonLabelled('Toggle sidebar')
  toggle?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  return toggle
}
