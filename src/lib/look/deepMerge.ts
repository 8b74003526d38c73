import type { Fields } from '../base/json/fields'
import { isRecord } from '../base/json/json'

/** Applies a patch to a record: null removes a field, records are merged field by field, anything else is replaced. */
export function deepMerge(current: Fields, patch: Fields): Fields {
  const merged = new Map(Object.entries(current))
  for (const [key, value] of Object.entries(patch)) {
    const before = merged.get(key)
    if (value === null) merged.delete(key)
    else merged.set(key, isRecord(value) ? deepMerge(isRecord(before) ? before : {}, value) : value)
  }
  return Object.fromEntries(merged)
}

/** A patch for a single path, such as ['colors', 'accent']. */
export const patchAt = (path: string[], value: unknown): Fields =>
  path.reduceRight((inner, key) => ({ [key]: inner }), value) as Fields

export const valueAt = (record: unknown, path: string[]): unknown =>
  path.reduce((value, key) => (isRecord(value) && Object.hasOwn(value, key) ? value[key] : undefined), record)
