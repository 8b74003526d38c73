/** Cleans the texts and numbers that an action takes or says. */
import { clampInteger } from '../../base/text/clampInteger'
import { cutText, lineStart, oneLine } from '../../base/text/plainText'

export const asText = (value: unknown): string => String(value || '')

/** On one line, cut without an ellipsis, as it is typed or searched for. */
export const cleanText = (value: unknown, longest?: number): string => lineStart(asText(value), longest)

/** On one line, with an ellipsis if cut. */
export const compactVoiceText = (value: unknown, longest = 700): string => oneLine(asText(value), longest)

export const previewOf = (text: string): string => compactVoiceText(text, 180)

export const repeatCount = (count: unknown): number => clampInteger(count, 1, 5, 1)

/** "Scrolled down." or "Scrolled down 3 times." */
export const repeated = (deed: string, count: number): string =>
  count > 1 ? `${deed} ${count} times.` : `${deed}.`

export const linesOf = (text: string): string[] => text.split(/\r?\n/).map(line => line.trim())

/** Leaves out the lines that have nothing to say. */
export const joinLines = (lines: readonly unknown[], longest: number): string =>
  cutText(lines.filter(Boolean).join('\n'), longest)
