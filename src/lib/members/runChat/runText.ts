/** The forms that words of a run take on its card. */
import { textOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { compactPlainText } from '../../base/text/plainText'
import { withoutEndMarks } from '../../memberRuns/story/sentences'
import { memberThreadLabel } from '../deskKey'

/** Without the marks of markdown. What a code block holds stays: it may be all that a step says. */
export const compact = (value: unknown, limit: number): string =>
  compactPlainText(textOf(value).replaceAll('`', ''), limit)

export function sentence(text: string, limit: number): string {
  const words = compact(text, limit).replace(/[.!?…]+$/, '')
  return words && `${capitalizeLabel(words)}.`
}

/** Codes as words: their `joints` become blanks. Names of files and folders stay. */
export const codesInWords = (text: string, joints = /_/g): string =>
  text.replace(/\S+/g, word => (/\/|\.\w/.test(word) ? word : word.replace(joints, ' ')))

/** A code or a sentence as the end of another sentence. */
export function plainReason(reason: string): string {
  const words = withoutEndMarks(compact(codesInWords(reason), 200))
  // "API error" stays as it is.
  return /^[A-Z]{2}/.test(words) ? words : words.charAt(0).toLowerCase() + words.slice(1)
}

/** A stop holds whatever others start, until the person wakes the member themselves. */
export const asleepText = (slug: string): string =>
  `${memberThreadLabel(slug)} was put to sleep. Press Run once or Keep working to wake them.`
