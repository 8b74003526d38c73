/**
 * Runs in every document of every window and view, before the page's own scripts and out of their reach. It stops what
 * a browser does by itself but an application's window doesn't: opening links in new windows, answering keys with its
 * own pages and dialogs, offering a menu about the page. Instead, the main process decides.
 */
{
  /** @type {{ notifyShell?: (notice: string) => void, withheldKeys: string[], leavingKeys: string[], takeTypedAhead: () => string }} */
  const world = /** @type {any} */ (globalThis)
  /** @param {import('../page/notices').Notice} notice */
  const notify = (...notice) => world.notifyShell?.(JSON.stringify(notice))
  const isMac = navigator.platform.startsWith('Mac')

  /**
   * Keys that text editing needs, and keys that belong to the system on a Mac. The browser would use all other key
   * combinations itself.
   */
  const EDITING = /^mod\+((shift\+)?(arrow\w+|home|end|backspace|enter|v|z)|delete|insert|[acxy])$/
  const FORMATTING = /^mod\+[biu]$/
  const MAC_SYSTEM =
    /^(mod\+((alt\+)?h|(shift\+)?[`~<>]|ctrl\+[ d])|alt\+(shift\+)?[^+]+|ctrl\+(shift\+)?[^+]+)$/
  /** Keys with which the browser does nothing by itself. */
  const HARMLESS = /^(escape|alt\+f4|shift\+f10)$/
  /** Held back: what is typed after one of the `leavingKeys`, until the keyboard has left. @type {string | undefined} */
  let ahead

  addEventListener('keydown', seeKey, { capture: true })
  // A click brings the keyboard back.
  addEventListener('pointerdown', () => world.takeTypedAhead(), { capture: true })
  afterPage('keydown', stopShortcut)
  afterPage('click', keepLinkInWindow)
  afterPage('auxclick', keepLinkInWindow)
  afterPage('mouseup', stopHistoryButton)
  afterPage('contextmenu', askForMenu)
  // Except on a Mac, the browser would zoom the whole window. Within a view, it doesn't ask the page first.
  if (!isMac)
    addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), {
      capture: true,
      passive: false,
    })
  addEventListener('focus', () => notify('focus', true))
  addEventListener('blur', () => notify('focus', false))
  if (document.hasFocus()) notify('focus', true)
  followPointer()
  followTyping()
  followPresses()
  if (window === top) {
    window.navigation.addEventListener('navigate', keepPage)
    for (const type of ['DOMContentLoaded', 'resize'])
      addEventListener(type, () => notify('size', innerWidth, innerHeight))
    addEventListener('fullscreenchange', () => notify('full-screen', document.fullscreenElement !== null), {
      capture: true,
    })
    addEventListener('notifications-wanted', () => notify('notifications'))
    followTitle()
  }

  /**
   * Calls `act` after the page's own listeners, unless they have handled the event. Our listener is added last each
   * time, on every element that the event passes, since a page may stop it anywhere.
   * @template {keyof WindowEventMap} Type
   * @param {Type} type
   * @param {(event: WindowEventMap[Type]) => void} act
   */
  function afterPage(type, act) {
    /** @param {WindowEventMap[Type]} event */
    const join = event => {
      if (!event.isTrusted && type !== 'click') return
      const done = new AbortController()
      /** @param {Event} same */
      const last = same => {
        if (same !== event || (event.currentTarget !== window && !event.cancelBubble)) return
        if (!event.defaultPrevented) act(event)
      }
      for (const step of event.composedPath()) step.addEventListener(type, last, { signal: done.signal })
      setTimeout(() => done.abort())
    }
    /** @param {WindowEventMap[Type]} event */
    const begin = event => (event instanceof KeyboardEvent && !commandOf(event) ? undefined : join(event))
    addEventListener(type, begin, { capture: true })
  }

  /**
   * Returns a key combination such as "mod+shift+t", where "mod" is Command on a Mac and Control elsewhere. Undefined
   * for a key that only types or moves.
   * @param {KeyboardEvent} event
   */
  function commandOf(event) {
    const { key = '', code, ctrlKey, metaKey, altKey, shiftKey } = event
    if (event.getModifierState('AltGraph') || /^(Control|Meta|Alt|Shift|Dead)$/.test(key)) return
    if (!ctrlKey && !metaKey && !altKey && !/^(F\d+|Escape|Browser\w+)$/.test(key)) return
    const [mod, other] = isMac ? [metaKey, ctrlKey && 'ctrl'] : [ctrlKey, metaKey && 'meta']
    // With another alphabet, or with Option held, the letter follows from the key's position.
    const name = /^[ -~]+$/.test(key) ? key : code.replace(/^(Key|Digit)/, '')
    return [mod && 'mod', other, altKey && 'alt', shiftKey && 'shift', name.toLowerCase()]
      .filter(Boolean)
      .join('+')
  }

  /** @param {KeyboardEvent} event */
  function inputOf({ key, code, ctrlKey: control, metaKey: meta, altKey: alt, shiftKey: shift, repeat }) {
    return {
      type: /** @type {const} */ ('keyDown'),
      key,
      code,
      control,
      meta,
      alt,
      shift,
      isAutoRepeat: repeat,
    }
  }

  /** @param {KeyboardEvent} event */
  function seeKey(event) {
    if (!event.isTrusted) return
    const command = commandOf(event)
    if (command) notify('key', inputOf(event))
    if (command ? !world.withheldKeys.includes(command) : ahead === undefined) return
    if (!command) typeAhead(event.key)
    else if (window === top && !event.repeat && world.leavingKeys.includes(command)) ahead ??= ''
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  world.takeTypedAhead = () => {
    const text = ahead ?? ''
    ahead = undefined
    return text
  }

  /** @param {string} key */
  function typeAhead(key) {
    if (key === 'Backspace') ahead = ahead?.slice(0, -1)
    else if (key === 'Enter') ahead += '\n'
    else if (key.length === 1) ahead += key
  }

  /** @param {KeyboardEvent} event */
  function stopShortcut(event) {
    const command = commandOf(event) ?? ''
    if (EDITING.test(command) || HARMLESS.test(command) || (isMac && MAC_SYSTEM.test(command))) return
    if (FORMATTING.test(command) && event.target instanceof HTMLElement && event.target.isContentEditable)
      return
    event.preventDefault()
    if (!event.repeat) notify('shortcut', inputOf(event))
  }

  /** @param {MouseEvent} event */
  function stopHistoryButton(event) {
    if (event.button !== 3 && event.button !== 4) return
    event.preventDefault()
    notify('mouse', { type: 'mouseUp', button: event.button === 3 ? 'back' : 'forward' })
  }

  /** @param {Event} event */
  function linkOf(event) {
    return event.composedPath().find(part => part instanceof HTMLAnchorElement)
  }

  /** @param {MouseEvent} event */
  function keepLinkInWindow(event) {
    // The browser decides whether a frame's script may open a window: it knows the frame's restrictions.
    if (!event.isTrusted && window !== top) return
    const link = linkOf(event)
    if (!link?.href || event.button > 1) return
    const inBackground = event.button === 1 || event.ctrlKey || event.metaKey
    // The browser itself follows a link whose target is a named frame.
    if (!inBackground && !event.shiftKey && (link.target !== '_blank' || link.hasAttribute('download')))
      return
    event.preventDefault()
    notify('open', link.href, link.target, inBackground)
  }

  /** @param {MouseEvent} event */
  function askForMenu(event) {
    event.preventDefault()
    const [target] = event.composedPath()
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    const isEditable = isField ? !target.readOnly : target instanceof HTMLElement && target.isContentEditable
    const isSecret = isField && target.type === 'password'
    const selectionText = isSecret ? '' : String(getSelection() ?? '')
    const isPicture = target instanceof HTMLImageElement
    notify('menu', {
      x: event.clientX,
      y: event.clientY,
      onScreen: window === top ? undefined : { x: event.screenX, y: event.screenY },
      linkURL: linkOf(event)?.href ?? '',
      srcURL: isPicture ? target.currentSrc : '',
      mediaType: isPicture ? 'image' : 'none',
      selectionText,
      isEditable,
      editFlags: {
        canCut: isEditable && selectionText !== '',
        canCopy: selectionText !== '',
        canPaste: isEditable,
        canSelectAll: true,
      },
    })
  }

  /** Reports typing, because questions wait while the person types, and Alt pressed alone, which opens the menu. */
  function followTyping() {
    const TELL_EVERY_MS = 200
    let altAlone = false
    let lastReport = Number.NEGATIVE_INFINITY
    /** @param {KeyboardEvent} event */
    const down = ({ key, ctrlKey, shiftKey, metaKey, isTrusted, timeStamp }) => {
      if (!isTrusted) return
      altAlone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
      const types = (key.length === 1 || ['Backspace', 'Dead', 'Process'].includes(key)) && !metaKey
      if (!types || timeStamp - lastReport < TELL_EVERY_MS) return
      lastReport = timeStamp
      notify('typing')
    }
    const forgetAlt = () => {
      altAlone = false
    }
    addEventListener('keydown', down, { capture: true })
    // An open menu stops this event, because there Alt means "close".
    addEventListener('keyup', event => {
      if (altAlone && event.key === 'Alt') notify('shortcut', { ...inputOf(event), alt: false })
      forgetAlt()
    })
    for (const type of ['blur', 'pointerdown']) addEventListener(type, forgetAlt, { capture: true })
  }

  function followPresses() {
    /** @param {Event} event */
    const press = ({ isTrusted }) => void (isTrusted && notify('press'))
    addEventListener('pointerdown', press, { capture: true })
    addEventListener(
      'keydown',
      event => {
        const [target] = event.composedPath()
        const isWritten = target instanceof Element && target.matches(':read-write')
        if (!event.repeat && (event.key === 'Enter' || (event.key === ' ' && !isWritten))) press(event)
      },
      { capture: true },
    )
  }

  function followPointer() {
    let lastAddress = ''
    /** @param {string} address */
    const over = address => {
      if (address !== lastAddress) notify('hover', address)
      lastAddress = address
    }
    addEventListener('pointerover', event => over(linkOf(event)?.href ?? ''), { capture: true })
    addEventListener('pointerout', event => event.relatedTarget ?? over(''), { capture: true })
    /** @param {PointerEvent} event */
    const locate = ({ isTrusted, relatedTarget, screenX: x, screenY: y }) => {
      if (isTrusted && !relatedTarget) notify('pointer', { x, y })
    }
    addEventListener('pointerover', locate, { capture: true })
    addEventListener('pointerdown', locate, { capture: true })
    addEventListener('pointerout', locate, { capture: true })
  }

  /**
   * Reports addresses that start other programs instead of loading a page. The main process notices all others by
   * itself.
   * @param {NavigateEvent} event
   */
  function keepPage(event) {
    const { protocol } = new URL(event.destination.url)
    if (['http:', 'https:', 'blob:', location.protocol].includes(protocol) || event.downloadRequest !== null)
      return
    event.preventDefault()
    notify('navigate', event.destination.url)
  }

  /** Reports the page's title. The browser does so only now and then. */
  function followTitle() {
    let lastTitle = ''
    const observer = new MutationObserver(() => {
      // While the page loads, its root and its head appear one after the other.
      if (document.documentElement) observer.observe(document.documentElement, { childList: true })
      if (document.head)
        observer.observe(document.head, { characterData: true, childList: true, subtree: true })
      if (!document.title || document.title === lastTitle) return
      lastTitle = document.title
      notify('title', lastTitle)
    })
    observer.observe(document, { childList: true })
  }
}
