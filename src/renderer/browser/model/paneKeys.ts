/** The browser's shortcuts while the pane has the focus. Inside a page, the main process handles them. */
import {
  type NamedAction,
  resolveBrowserShortcut,
  switchesTab,
  tabToSwitchTo,
} from '../../../lib/browser/shortcuts'
import { machine } from '../../ui/machine'
import { type Pane, shownTabOf, stripOf } from './pane'

export function takeBrowserKey(pane: Pane, event: KeyboardEvent): void {
  const { key, code, metaKey: meta, ctrlKey: control, altKey: alt, shiftKey: shift } = event
  const action = resolveBrowserShortcut(
    { type: 'keyDown', key, code, meta, control, alt, shift },
    machine.platform,
  )
  if (!action || event.defaultPrevented || event.isComposing) return
  // Also for a held key, as the window's menu uses these keys for other things.
  event.preventDefault()
  if (event.repeat) return

  // These actions leave the focused field or go to its beginning, so its text isn't being typed any more.
  if (/-tab|^focus|^find$/.test(action))
    (event.target as HTMLElement).closest<HTMLElement>('[data-browser-view]')?.focus()

  const known = pane.browser.state.getState()
  const [tabs, shown, webTab] = [stripOf(known), shownTabOf(known), pane.webTab()]
  const select = (tab: typeof shown) => tab && pane.select(tab)
  if (switchesTab(action)) return void select(tabToSwitchTo(action, tabs))

  const cycle = (delta: number) => shown && select(tabs.at((tabs.indexOf(shown) + delta) % tabs.length))
  const findAgain = (forward: boolean) =>
    webTab?.findText && pane.find(webTab.findText, { forward, findNext: true })
  const actions: Partial<Record<NamedAction, () => unknown>> = {
    'focus-url': pane.browser.goToAddress,
    'toggle-chat': pane.browser.hiddenChat.toggle,
    'new-tab': pane.newTab,
    'reopen-tab': pane.reopenTab,
    'close-tab': () => (shown ? pane.close(shown) : pane.browser.toggle()),
    'next-tab': () => cycle(1),
    'prev-tab': () => cycle(-1),
    reload: pane.reload,
    'force-reload': () => pane.reload(true),
    'copy-url': pane.copyUrl,
    stop: () => (webTab?.loading ? pane.stop() : pane.closeFind()),
    find: pane.openFind,
    'find-next': () => findAgain(true),
    'find-prev': () => findAgain(false),
    back: pane.back,
    forward: pane.forward,
    'zoom-in': () => pane.zoom('in'),
    'zoom-out': () => pane.zoom('out'),
    'zoom-reset': () => pane.zoom('reset'),
  }
  actions[action]?.()
}
