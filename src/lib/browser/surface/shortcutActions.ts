import { type BrowserAction, type NamedAction, switchesTab, tabToSwitchTo } from '../shortcuts'
import type { Operations } from './browserSurface'
import type { SurfaceCore } from './surfaceCore'
import type { Tab } from './tab'

const press = (field: string, key: object) =>
  `${field}?.dispatchEvent(new KeyboardEvent('keydown', ${JSON.stringify({ ...key, bubbles: true, cancelable: true })}))`

/** Focuses a field of the pane, before the keyboard and the typed letters arrive there. */
const BEGIN = {
  // Escape drops text that was left there earlier. The old tab's page may hide first, and the next letters arrive before this.
  urlFocusSeq: () => `{
    const field = document.querySelector('[data-browser-address]')
    if (field?.dataset.browserAddress < ${Date.now()}) ${press('field', { key: 'Escape' })}
    field?.focus()
  }`,
  // The find bar may not be drawn yet, so this sends the pane its own key.
  findSeq: () => press(`document.querySelector('[data-browser-view]')`, { key: 'f', ctrlKey: true }),
}

const FOCUSED_FIELD = `document.activeElement.closest('[data-browser-view] input')`

/** Puts text that was typed early in front of what has reached the field since. */
const insertFirst = (text: string) => `{
  const field = ${FOCUSED_FIELD}
  if (field.selectionStart === field.selectionEnd) field.setSelectionRange(0, 0)
  document.execCommand('insertText', false, ${JSON.stringify(text)})
  field.setSelectionRange(field.value.length, field.value.length)
}`

/** Carries out a shortcut that was pressed inside a tab's page. */
export function dispatchBrowserShortcut(
  core: SurfaceCore,
  surface: Operations,
  { id, shown, page }: Tab,
  action: BrowserAction,
): void {
  /** Keeps the keyboard in the browser: in the window, the same key could close a chat. */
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
  /**
   * A field of the pane can have the focus only when the window's own page has it. Until then the tab's page holds back
   * what is typed.
   */
  async function focusField(counter: keyof typeof BEGIN): Promise<void> {
    const { webContents } = core.options.getWindow()
    const run = (code: string) => webContents.executeJavaScript(code).catch(() => {})
    const begun = run(BEGIN[counter]())
    signal(counter)
    await begun
    await webContents.focus()
    const [text, ...enters] = (await page.takeTypedAhead()).split('\n')
    if (text) await run(insertFirst(text))
    if (enters.length > 0) await run(press(FOCUSED_FIELD, { key: 'Enter' }))
  }
  const findAgain = (forward: boolean) =>
    shown.findText && surface.find(id, shown.findText, { forward, findNext: true })

  const actions: Record<NamedAction, () => unknown> = {
    'focus-url': () => focusField('urlFocusSeq'),
    'toggle-chat': () => signal('chatToggleSeq'),
    'new-tab'() {
      if (core.isFull) void page.takeTypedAhead()
      else focusField('urlFocusSeq')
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
      focusField('findSeq')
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
