/** What a page may write into the log: numbers, booleans, and words from fixed lists, but no free text. */
import { oneOf } from '../../lib/base/json/fields'

/** A whole number from 0 up. Nothing is converted: text that looks like a number doesn't count. */
export const count = <Fallback>(value: unknown, fallback: Fallback): number | Fallback =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.round(value)) : fallback

export const flag = (value: unknown): boolean => value === true

export const choice = <Word extends string, Fallback>(
  words: readonly Word[],
  value: unknown,
  fallback: Fallback,
): Word | Fallback => oneOf(words, value) ?? fallback
