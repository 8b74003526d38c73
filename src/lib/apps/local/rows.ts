/** The entries of a local app, and the actions on them. Entries are never deleted. */
import { randomUUID } from 'node:crypto'
import type { LocalAppRow, LocalAppSchema, Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { recordOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

const LONGEST_VALUE = 10_000

export interface RowChange {
  op: string
  values?: unknown
  id?: string
}

export function changedRows(
  schema: LocalAppSchema,
  rows: LocalAppRow[],
  { op, values: given, id }: RowChange,
): Outcome<{ rows: LocalAppRow[] }> {
  const found = rows.find(row => row.id === id)
  if (op !== 'add' && !found) return refuse('This entry no longer exists.')
  const changed = (change: Partial<LocalAppRow>) => ({
    ok: true as const,
    rows: rows.map(row => (row === found ? { ...row, ...change } : row)),
  })

  if (op === 'archive' || op === 'restore') return changed({ archived: op === 'archive' })
  if ((op === 'read' || op === 'unread') && schema.purpose === 'reading-list')
    return changed({ read: op === 'read' })
  if (op !== 'add' && op !== 'edit') return refuse('Unknown app action.')

  const values: LocalAppRow['values'] = {}
  for (const { name, label, kind, options, required } of schema.fields) {
    const value = trimmedTextOf(recordOf(given)[name]).slice(0, LONGEST_VALUE)
    if (value ? kind === 'select' && !options?.includes(value) : required) return refuse(`Check ${label}.`)
    values[name] = value
  }
  return op === 'edit'
    ? changed({ values })
    : { ok: true, rows: [...rows, { id: randomUUID(), values, archived: false, read: false }] }
}

export function isRow(row: unknown): row is LocalAppRow {
  const { id, values, archived = false, read = false } = recordOf(row)
  return (
    typeof id === 'string' &&
    isRecord(values) &&
    Object.values(values).every(value => typeof value === 'string') &&
    typeof archived === 'boolean' &&
    typeof read === 'boolean'
  )
}
