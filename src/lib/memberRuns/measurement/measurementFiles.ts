/** A project's two measurement files. Both only grow, by one short line at a time, so nobody takes a lock. */
import { join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { parseJsonLines } from '../../base/files/jsonLinesFile'
import { hasText } from '../../base/json/fields'
import { readFile } from '../../projects/ownFiles'

export const runsPath = (root: string): string => join(root, 'nuvro/team/runs.jsonl')

export const decisionsPath = (root: string): string => join(root, 'nuvro/team/validator/decisions.jsonl')

/** `skipped` counts lines that are no record, so that a summary can say what it left out. */
export async function readMeasuredRows(file: string) {
  const text = await readFile(file, 'utf8').catch(ifMissing)
  const rows = parseJsonLines(text ?? '')
  const lines = text?.split('\n').filter(hasText) ?? []
  return { rows, skipped: lines.length - rows.length, exists: text !== undefined }
}

/** On one line and no longer than its field allows. */
export const lineOrNull = (value: unknown, limit = 300): string | null =>
  (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, limit) || null
