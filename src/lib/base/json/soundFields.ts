/** For records in files, which keep what a later release has added: a field of the wrong type costs only itself. */
import type { Fields } from './fields'
import { isRecord } from './json'

/** A record with its own fields, a list of such records, or a plain type, for which null may stand. */
type FieldType = FieldTypes | readonly [FieldTypes] | 'string' | 'number' | 'boolean'

export interface FieldTypes {
  readonly [field: string]: FieldType
}

/** A copy without the named fields that are of another type, and without the items of lists that are no records. */
export function soundFields(record: Fields, types: FieldTypes): Fields {
  const sound = { ...record }
  for (const field in types) {
    const [value, type] = [record[field], types[field]!]
    if (value === undefined || typeof value === type) continue
    if (value === null && typeof type === 'string') continue
    const kept = typeof type === 'string' ? undefined : soundValue(value, type)
    if (kept) sound[field] = kept
    else delete sound[field]
  }
  return sound
}

function soundValue(value: unknown, type: FieldTypes | readonly [FieldTypes]): object | undefined {
  if (!Array.isArray(type)) return isRecord(value) ? soundFields(value, type as FieldTypes) : undefined
  return Array.isArray(value) ? value.filter(isRecord).map(item => soundFields(item, type[0])) : undefined
}
