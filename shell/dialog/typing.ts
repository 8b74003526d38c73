/** Keeps keys and clicks that were meant for something else from answering a question, and gives typed letters back. */
import { setTimeout as sleep } from 'node:timers/promises'

/** A pause longer than those between words: the person has stopped typing. */
export const TYPING_PAUSE_MS = 800

let lastTyped = Number.NEGATIVE_INFINITY
let played = 0

/** Called when the person types in one of the application's windows. */
export function noteTyping(): void {
  if (played === 0) lastTyped = performance.now()
}

/** Sends keys that don't count as the person's typing. */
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
 * Runs in a dialog's page, because the person may be typing or clicking as the dialog opens. Until they pause, their
 * keys and clicks don't count there, and letters are given back.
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

/** Returns a script that types a key from the dialog at the page's caret. */
export const retype = (key: string): string =>
  key === 'Backspace'
    ? `document.execCommand('delete')`
    : `document.execCommand('insertText', false, ${JSON.stringify(key)})`
