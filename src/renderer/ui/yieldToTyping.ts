/**
 * A dialog that opens unasked must not take keys that were meant for something else. The focus stays where it is until
 * typing has paused, and goes back there with the next letter: the keys arrive as if there were no dialog.
 */
import { isUnread, yieldToClicks } from './yieldToClicks'

/** Longer than the gap between two words, and time enough to see that something has opened. */
const PAUSE_MS = 1000

export interface YieldToTypingNeeds {
  dialog: HTMLElement
  /** What had the focus before the dialog took it. */
  opener: () => Element | null
  takeFocus: () => void
}

/** Returns what ends it. */
export function yieldToTyping({ dialog, opener, takeFocus }: YieldToTypingNeeds): () => void {
  let pause: ReturnType<typeof setTimeout> | undefined
  /** The person has moved about in the dialog, so they know of it. */
  let isSeen = false

  function awaitPause(): void {
    clearTimeout(pause)
    isSeen = false
    pause = setTimeout(() => {
      pause = undefined
      takeFocus()
    }, PAUSE_MS)
  }

  function keyBeforePause(event: KeyboardEvent): void {
    // One would answer the dialog, the other lead to what lies behind it.
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault()
      event.stopPropagation()
    } else awaitPause()
  }

  function keyAfterPause(event: KeyboardEvent): void {
    if (event.key === 'Tab') isSeen = true
    const field = opener()
    const isOnControl = dialog.contains(document.activeElement) && !takesText(document.activeElement)
    if (!isOnControl || !takesText(field) || !isTyping(event)) return
    // The space bar presses a button, unless it carries on a sentence.
    if (event.key === ' ' && (isSeen || isEmpty(field))) return
    focusBehindDialog(field)
    awaitPause()
  }

  function onPointerDown({ target }: PointerEvent): void {
    // Meant for what lay there before.
    if (isUnread(dialog)) awaitPause()
    else if (dialog.contains(target as Node)) takeFocusNow()
  }

  function takeFocusNow(): void {
    clearTimeout(pause)
    if (pause !== undefined) takeFocus()
    pause = undefined
    isSeen = true
  }

  const ended = new AbortController()
  const first = { capture: true, signal: ended.signal }
  window.addEventListener(
    'keydown',
    event => (pause === undefined ? keyAfterPause : keyBeforePause)(event),
    first,
  )
  window.addEventListener('pointerdown', onPointerDown, first)
  const stopYieldingToClicks = yieldToClicks(dialog)
  awaitPause()
  return () => {
    stopYieldingToClicks?.()
    clearTimeout(pause)
    ended.abort()
  }
}

/** Accents and input methods begin with a key that has a name; Option and AltGr write characters too. */
const isTyping = ({ key, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean =>
  !metaKey && (!ctrlKey || altKey) && (key.length === 1 || ['Backspace', 'Dead', 'Process'].includes(key))

const takesText = (element: Element | null): element is HTMLElement =>
  element?.matches(':read-write') ?? false

const isEmpty = (field: HTMLElement): boolean => !('value' in field ? field.value : field.textContent)

/** A dialog fetches back any focus that it sees leave. */
function focusBehindDialog(field: HTMLElement): void {
  const moved = new AbortController()
  for (const type of ['focusout', 'focusin'])
    window.addEventListener(type, event => event.stopPropagation(), { capture: true, signal: moved.signal })
  field.focus({ preventScroll: true })
  moved.abort()
}
