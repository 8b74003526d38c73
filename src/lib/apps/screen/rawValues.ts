/** Reads the values of a raw screen. Types may be wrong there, such as a text instead of a number or the reverse. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'

const DEEPEST_LIST = 32

export const isPresent = (value: unknown): boolean => value !== undefined && value !== null

/** Also true for a list, which counts as a record without any of the fields. */
export const isRecordLike = (value: unknown): value is Fields => typeof value === 'object' && value !== null

export function textForm(value: unknown, depth = 0): string {
  if (!isRecordLike(value)) return String(value ?? '')
  if (!Array.isArray(value)) return '[object]'
  return depth < DEEPEST_LIST ? value.map(item => textForm(item, depth + 1)).join() : ''
}

/** Undefined unless it is finite. Null and an empty text read as 0. */
export function numericReading(value: unknown): number | undefined {
  const number = Number(isRecordLike(value) ? textForm(value) : value)
  return Number.isFinite(number) ? number : undefined
}

export const accentOf = (value: unknown): string | null => (value ? textForm(value) : null)

/** The named fields that are set, as texts. */
export const optionalTexts = <Name extends string>(raw: Fields, ...names: Name[]) =>
  Object.fromEntries(names.filter(name => raw[name]).map(name => [name, textForm(raw[name])])) as {
    [Key in Name]?: string
  }

/** An object with the field, or an empty one. */
export const optional = <Name extends string, Value>(name: Name, value: Value | undefined) =>
  (value === undefined ? {} : { [name]: value }) as { [Key in Name]?: Value }

/** Reads a list's entries, and leaves out those for which `read` returns null. */
export function kept<Part>(list: unknown, read: (raw: Fields) => Part | null): Part[] {
  return listOf(list).flatMap(raw => read(recordOf(raw)) ?? [])
}

export function firstOfEach<Part>(parts: Part[], idOf: (part: Part) => string): Part[] {
  const seen = new Set<string>()
  return parts.filter(part => !seen.has(idOf(part)) && seen.add(idOf(part)))
}
