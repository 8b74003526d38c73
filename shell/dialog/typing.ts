/** A question must not be answered by keys and clicks that were meant for something else, nor swallow letters. */
import { setTimeout as sleep } from 'node:timers/promises'

/** Longer than the gaps between a person's words. */
export const TYPING_PAUSE_MS = 800

let lastTyped = Number.NEGATIVE_INFINITY
let played = 0

/** Somebody types in one of the application's windows. */
export function noteTyping(): void {
  if (played === 0) lastTyped = performance.now()
}

/** For keys that nobody has typed. */
export async function playKeys<Answer>(play: () => Promise<Answer>): Promise<Answer> {
  played++
  try {
    return await play()
  } finally {
    played--
  }
}

export async function typingPaused(): Promise<void> {
  const left = () => lastTyped + TYPING_PAUSE_MS - performance.now()
  while (left() > 0) await sleep(left())
}

/**
 * Runs in a dialog's page, for a person who types or clicks on just as it opens. Until they pause, neither counts
 * there, and letters are handed back.
 */
export const holdAnswers = `handBack => new Promise(paused => {
  let timer
  const wait = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      removeEventListener('keydown', hold, true)
      removeEventListener('pointerdown', wait, true)
      document.body.inert = false
      paused()
    }, ${TYPING_PAUSE_MS})
  }
  const hold = event => {
    event.preventDefault()
    event.stopImmediatePropagation()
    const { key, ctrlKey, metaKey } = event
    if ((key.length === 1 || key === 'Backspace') && !ctrlKey && !metaKey) handBack(key)
    wait()
  }
  addEventListener('keydown', hold, true)
  addEventListener('pointerdown', wait, true)
  document.body.inert = true
  wait()
})`

/** Types a key that was handed back where the page's caret is. */
export const retype = (key: string): string =>
  key === 'Backspace'
    ? `document.execCommand('delete')`
    : `document.execCommand('insertText', false, ${JSON.stringify(key)})`
