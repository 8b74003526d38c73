/** Checks texts from a project's files before they are shown in the world. A refused text becomes empty. */
import { textOf } from '../base/json/fields'
import { collapseSpaces } from '../base/text/plainText'

/** Control characters, and those that change the direction of writing. */
const UNSAFE = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/u

export const hasUnsafeCharacters = (text: string): boolean => UNSAFE.test(text)

export const isSafeFileText = (text: string): boolean => !UNSAFE.test(text.replace(/[\t\n\r]/g, ''))

export const isSlug = (value: unknown, longest = 80): value is string =>
  typeof value === 'string' && value.length <= longest && /^[a-z\d]+(-[a-z\d]+)*$/.test(value)

export const rawField = (value: unknown, limit: number): string =>
  textOf(value).length <= 2 * limit ? textOf(value) : ''

export const exactLabel = (value: unknown, limit: number): string =>
  fitting(rawField(value, limit).trim(), limit)

/** For front matter, where a value may stand in quotes. */
export function quotedLabel(value: unknown, limit: number): string {
  const text = textOf(value).trim()
  return fitting(/^("[^"]*"|'[^']*')$/.test(text) ? text.slice(1, -1) : text, limit)
}

/** One line, shortened to `limit`. Empty if it is more than `guard` times too long. */
export function cutLabel(value: unknown, limit: number, guard = Infinity): string {
  if (typeof value !== 'string' || value.length > guard * limit) return ''
  const line = collapseSpaces(value)
  if (UNSAFE.test(line)) return ''
  const characters = [...line]
  return characters.length > limit ? `${characters.slice(0, limit - 1).join('')}…` : line
}

/** In milliseconds. */
export function timeOf(value: unknown): number | undefined {
  const time = typeof value === 'string' && value.length <= 64 ? Date.parse(value) : Number.NaN
  return Number.isNaN(time) ? undefined : time
}

const fitting = (text: string, limit: number) => ([...text].length > limit || UNSAFE.test(text) ? '' : text)
