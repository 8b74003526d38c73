import { isRecord } from '../../base/json/json'
import { collapseSpaces } from '../../base/text/plainText'

const LIMIT = 500
const CUT_MARK = '...[truncated]'
const TELLING_FIELDS = [
  'slug',
  'name',
  'title',
  'summary',
  'text',
  'proof_target',
  'proof',
  'mission',
  'role',
]

/** One short line. Where a text was asked for, an engine may have answered a record. */
export function compactString(value: unknown): string {
  const telling = isRecord(value) ? (TELLING_FIELDS.map(name => value[name]).find(Boolean) ?? value) : value
  const text = telling && typeof telling === 'object' ? JSON.stringify(telling) : String(telling ?? '')
  const line = collapseSpaces(text)
  return line.length > LIMIT ? line.slice(0, LIMIT - CUT_MARK.length).trim() + CUT_MARK : line
}
