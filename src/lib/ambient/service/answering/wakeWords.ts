/** The words that call the application, and how the transcriber is known to mishear them. */
import { escapeRegExp } from '../../../base/text/escapeRegExp'

const WAKE_MISHEARINGS = new Map([
  ['maple', ['mapel', 'may pole', 'staple', 'make all']],
  ['nuvro voice', ['neuro voice', 'new row voice']],
  ['allons', ['alons']],
])

export const DEFAULT_WAKE_WORDS: string[] = [...WAKE_MISHEARINGS].flat(2)

/** The listener knows all of them, so that it never drops a line that would wake. */
export function listenerWakeWords(words: readonly string[] = []): string[] {
  const chosen = words.map(word => word.trim()).filter(Boolean)
  if (chosen.length === 0) return DEFAULT_WAKE_WORDS
  return [...new Set(chosen.flatMap(word => [word, ...(WAKE_MISHEARINGS.get(word.toLowerCase()) ?? [])]))]
}

/** Not `\b`, which finds no end after "Zoé". */
const IN_WORD = String.raw`[\p{L}\p{M}\p{N}_]`

export function buildWakeRegex(words?: readonly string[]): RegExp {
  const entries = listenerWakeWords(words).map(word => escapeRegExp(word).replace(/\s+/g, '\\s+'))
  return new RegExp(`(?<!${IN_WORD})(?:${entries.join('|')})(?!${IN_WORD})`, 'iu')
}
