/** Reads what others wrote, where any field may be missing or of another type. None of these throws. */
import { isRecord } from './json'

export type Fields = Record<string, unknown>

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

export const trimmedTextOf = (value: unknown): string => textOf(value).trim()

/** Null also for the empty text. */
export const textOrNull = (value: unknown): string | null => textOf(value) || null

/** A text that is more than white space. */
export const hasText = (value: unknown): value is string => trimmedTextOf(value) !== ''

/** The first of these fields that holds text, for records whose makers don't agree on names. */
export const firstText = (record: Fields, names: readonly string[]): string =>
  names.map(name => textOf(record[name])).find(Boolean) ?? ''

export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** The items aren't looked at: they keep the type that the list claims, or the caller names one. */
export function listOf<Item>(value: readonly Item[] | null | undefined): Item[]
export function listOf<Item = unknown>(value: unknown): Item[]
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export const recordsOf = (value: unknown): Fields[] => listOf(value).map(recordOf)

/** Null when it is no number, so that an amount that isn't known never reads as 0. */
export const numberOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

/** As `numberOf`, and a number written as text counts too. */
export const finiteNumber = (value: unknown): number | null =>
  numberOf(hasText(value) ? Number(value) : value)

/** A time in milliseconds, whether it was written so or as a date; 0 when it is neither. */
export const timestampOf = (value: unknown): number => finiteNumber(value) ?? (Date.parse(textOf(value)) || 0)

/** Null when it is neither true nor false. */
export const booleanOf = (value: unknown): boolean | null => (typeof value === 'boolean' ? value : null)

export const oneOf = <const Word>(words: readonly Word[], value: unknown): Word | undefined =>
  words.find(word => word === value)
