import { type BrowserAction, type NamedAction, switchesTab, tabToSwitchTo } from '../shortcuts'
import type { Operations } from './browserSurface'
import type { SurfaceCore } from './surfaceCore'
import type { Tab } from './tab'

/** Escape drops what was left there before the person went to the page. */
const BEGIN_ADDRESS = `{
  const field = document.querySelector('[data-browser-address]')
  field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  field?.focus()
}`

/** Carries out what was pressed inside the page of a tab. */
export function dispatchBrowserShortcut(
  core: SurfaceCore,
  surface: Operations,
  { id, shown }: Tab,
  action: BrowserAction,
): void {
  /** It was in the browser. Left to the window, the next of these keys would close a chat. */
  const keepKeyboard = () => core.focus()

  if (switchesTab(action)) {
    const wanted = tabToSwitchTo(action, core.tabs)
    if (wanted && wanted !== core.active) surface.activateTab(wanted.id)
    keepKeyboard()
    return
  }

  function signal(counter: 'urlFocusSeq' | 'findSeq' | 'chatToggleSeq'): void {
    core.shown[counter]++
    core.emitState()
  }
  /** A field of the pane gets the keyboard only once the window's own page has it. */
  function focusPane(counter: 'urlFocusSeq' | 'findSeq'): void {
    core.options.getWindow().webContents.focus()
    signal(counter)
  }
  /** The keyboard travels faster than the state: letters that follow at once must find the field waiting. */
  function focusAddress(): void {
    const { webContents } = core.options.getWindow()
    webContents.executeJavaScript(BEGIN_ADDRESS).catch(() => {})
    focusPane('urlFocusSeq')
  }
  const findAgain = (forward: boolean) =>
    shown.findText && surface.find(id, shown.findText, { forward, findNext: true })

  const actions: Record<NamedAction, () => unknown> = {
    'focus-url': focusAddress,
    'toggle-chat': () => signal('chatToggleSeq'),
    'new-tab'() {
      if (!core.isFull) focusAddress()
      surface.openTab()
    },
    'reopen-tab': surface.reopenTab,
    'close-tab': () => surface.closeTab(id),
    'next-tab': () => surface.cycleTab(1),
    'prev-tab': () => surface.cycleTab(-1),
    reload: () => surface.reload(id),
    'force-reload': () => surface.reload(id, true),
    'copy-url': () => surface.copyPageUrl(id),
    stop: () => (shown.loading ? surface.stop(id) : core.shown.findOpen && surface.closeFind(id)),
    find() {
      core.shown.findOpen = true
      focusPane('findSeq')
    },
    'find-next': () => findAgain(true),
    'find-prev': () => findAgain(false),
    back: () => surface.goBack(id),
    forward: () => surface.goForward(id),
    'zoom-in': () => surface.zoom(id, 'in'),
    'zoom-out': () => surface.zoom(id, 'out'),
    'zoom-reset': () => surface.zoom(id, 'reset'),
    'open-devtools': () => surface.openDevtools(id),
  }
  actions[action]()
  if (/^(close|reopen|next|prev)-tab$/.test(action)) keepKeyboard()
}
