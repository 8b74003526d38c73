/** Members are described by people, by the command-line tool and by the backend, each in its own spelling. */
import type { Fields } from '../../base/json/fields'
import { collapseSpaces } from '../../base/text/plainText'

/** Any value as one line of text; empty for one that holds nothing. */
export const cleanText = (value: unknown): string =>
  typeof value === 'object' ? '' : collapseSpaces(String(value || ''))

/** The first of these fields that holds anything, also when that is only blanks. */
export const firstValue = (record: Fields, ...names: string[]): unknown =>
  names.map(name => record[name]).find(Boolean)

export const cleanFieldOrNull = (record: Fields, ...names: string[]): string | null =>
  cleanText(firstValue(record, ...names)) || null

export function optionalBoolean(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value
  const word = cleanText(value).toLowerCase()
  return word === 'true' || word === 'false' ? word === 'true' : undefined
}
