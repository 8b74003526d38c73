/** What a page may put into the log: numbers, yes or no, and words from fixed lists. No text of its own gets through. */
import { oneOf } from '../../lib/base/json/fields'

/** A whole number from 0 up. Nothing is converted: text that looks like a number is none. */
export const count = <Fallback>(value: unknown, fallback: Fallback): number | Fallback =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.round(value)) : fallback

export const flag = (value: unknown): boolean => value === true

export const choice = <Word extends string, Fallback>(
  words: readonly Word[],
  value: unknown,
  fallback: Fallback,
): Word | Fallback => oneOf(words, value) ?? fallback
