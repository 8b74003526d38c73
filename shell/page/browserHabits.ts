/**
 * A browser does things on its own that an application's window doesn't: it opens links in new windows, answers
 * shortcuts with pages of its own, offers a menu about the page. Here they stop, or become the application's to decide.
 */
import { contextBridge } from './contextBridge'
import { offerToMenu, watchKeys } from './keys'
import { notify } from './notices'

/** With Command on macOS and Control elsewhere. Each would open a window, a page or a dialog of the browser's own. */
const SHORTCUTS = new Set(
  [...'ntoshjduprwm'].concat([
    'shift+r',
    'shift+i',
    'shift+n',
    'shift+t',
    'shift+o',
    'shift+m',
    'shift+delete',
  ]),
)

export function stopBrowserHabits(): void {
  contextBridge.exposeInMainWorld('open', (url = '', frameName = '') => {
    notify('open', new URL(url, document.baseURI).href, frameName)
    return null
  })
  afterPage('click', keepLinkInWindow)
  afterPage('auxclick', keepLinkInWindow)
  afterPage('keydown', stopShortcut)
  watchKeys()
  afterPage('contextmenu', stopMenu)
  if (window === window.top) window.navigation.addEventListener('navigate', keepPage)
  window.addEventListener('focus', () => notify('focus', true))
  window.addEventListener('blur', () => notify('focus', false))
  if (document.hasFocus()) notify('focus', true)
}

/** The page's own listeners come first and find the event untouched: ours joins the end of the queue each time. */
function afterPage<Type extends keyof WindowEventMap>(
  type: Type,
  act: (event: WindowEventMap[Type]) => void,
) {
  window.addEventListener(
    type,
    event => {
      const last = (same: WindowEventMap[Type]) => {
        if (same === event && !event.defaultPrevented) act(event)
      }
      window.addEventListener(type, last, { once: true })
    },
    { capture: true },
  )
}

function keepLinkInWindow(event: MouseEvent) {
  const link = event.composedPath().find(part => part instanceof HTMLAnchorElement)
  if (!link?.href || event.button === 2) return
  const newWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
  if (!newWindow && ['', '_self', '_top', '_parent'].includes(link.target)) return
  event.preventDefault()
  notify('open', link.href, link.target)
}

function stopShortcut(event: KeyboardEvent) {
  offerToMenu(event)
  const key = event.key.toLowerCase()
  const held = pageStart.platform === 'darwin' ? event.metaKey : event.ctrlKey
  const shortcut = event.shiftKey ? `shift+${key}` : key
  if (['f1', 'f10', 'f11'].includes(key) || (held && !event.altKey && SHORTCUTS.has(shortcut)))
    event.preventDefault()
}

/** Text keeps its menu: cut, copy and paste are the person's, not the page's. */
function stopMenu(event: MouseEvent) {
  const [target] = event.composedPath()
  const inText =
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  if (!inText && getSelection()?.isCollapsed !== false) event.preventDefault()
}

/** Addresses that no page answers start other programs. The main process sees every other one for itself. */
function keepPage(event: NavigateEvent) {
  const { protocol } = new URL(event.destination.url)
  if (['http:', 'https:', 'file:', 'blob:'].includes(protocol)) return
  event.preventDefault()
  notify('navigate', event.destination.url)
}
