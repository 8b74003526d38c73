/** For records in files, which keep what a later release has added: a field of the wrong type costs only itself. */
import type { Fields } from './fields'
import { isRecord } from './json'

/**
 * A record with its own fields, a list of such records, or a plain type, for which null may stand. A 'text' is a string,
 * and never null.
 */
type FieldType = FieldTypes | readonly [FieldTypes] | 'text' | 'string' | 'number' | 'boolean'

export interface FieldTypes {
  readonly [field: string]: FieldType
}

/**
 * The record without the named fields that are of another type, and without the items of lists that are no records. What is
 * sound in all is the very same: a copy of a long chat at each save would be felt.
 */
export function soundFields(record: Fields, types: FieldTypes): Fields {
  let sound = record
  for (const field in types) {
    const [value, type] = [record[field], types[field]!]
    if (value === undefined || typeof value === (type === 'text' ? 'string' : type)) continue
    if (value === null && typeof type === 'string' && type !== 'text') continue
    const kept = typeof type === 'string' ? undefined : soundValue(value, type)
    if (kept === value) continue
    if (sound === record) sound = { ...record }
    if (kept) sound[field] = kept
    else delete sound[field]
  }
  return sound
}

function soundValue(value: unknown, type: FieldTypes | readonly [FieldTypes]): object | undefined {
  if (!Array.isArray(type)) return isRecord(value) ? soundFields(value, type as FieldTypes) : undefined
  if (!Array.isArray(value)) return undefined
  const sound = value.filter(isRecord).map(item => soundFields(item, type[0]))
  return sound.length === value.length && sound.every((item, index) => item === value[index]) ? value : sound
}
