import { isRecord } from '../../base/json/json'
import { sha256 } from '../../base/sha256'

/** Equal values have equal hashes, whatever the order of their keys. The backend computes the same. */
export const canonicalResultHash = (value: unknown): string => sha256(canonical(value))

function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value)
  const keys = Object.keys(value).filter(key => value[key] !== undefined)
  return `{${keys
    .sort()
    .map(key => `${JSON.stringify(key)}:${canonical(value[key])}`)
    .join(',')}}`
}
