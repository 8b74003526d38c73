/** What the main process hears of the keyboard: keys that may be the menu's, and that somebody types, but not what. */
import { notify } from './notices'

const TELL_TYPING_EVERY_MS = 200

/** For a key that the page has left alone. */
export function offerToMenu(event: KeyboardEvent): void {
  const { key, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event
  const isShortcut = (control || alt || meta || /^F\d/.test(key)) && !event.getModifierState('AltGraph')
  const isModifier = ['Control', 'Alt', 'Shift', 'Meta'].includes(key)
  if (event.isTrusted && !event.repeat && isShortcut && !isModifier)
    notify('key', { key, code, control, alt, shift, meta })
}

export function watchKeys(): void {
  let altAlone = false
  let typingTold = Number.NEGATIVE_INFINITY
  const first = { capture: true }

  function down({ key, ctrlKey, shiftKey, metaKey, isTrusted, timeStamp }: KeyboardEvent) {
    if (!isTrusted) return
    altAlone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
    const types = (key.length === 1 || ['Backspace', 'Dead', 'Process'].includes(key)) && !metaKey
    if (!types || timeStamp - typingTold < TELL_TYPING_EVERY_MS) return
    typingTold = timeStamp
    notify('typing')
  }

  function up({ key, code }: KeyboardEvent) {
    if (altAlone && key === 'Alt')
      notify('key', { key, code, control: false, alt: false, shift: false, meta: false })
    forgetAlt()
  }

  function forgetAlt() {
    altAlone = false
  }

  window.addEventListener('keydown', down, first)
  // An open menu keeps this from us: there the key means "close".
  window.addEventListener('keyup', up)
  for (const type of ['blur', 'pointerdown']) window.addEventListener(type, forgetAlt, first)
}
