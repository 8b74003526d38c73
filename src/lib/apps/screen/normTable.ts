import type {
  AppBlockOf,
  AppTableColumn,
  AppTableRow,
  AppTableSort,
  AppTableStatus,
  AppTableView,
} from '../../../types'
import { type Fields, listOf, oneOf, recordOf } from '../../base/json/fields'
import {
  firstOfEach,
  isPresent,
  isRecordLike,
  kept,
  numericReading,
  optional,
  optionalTexts,
  textForm,
} from './rawValues'

const TABLE_MAX_ROWS = 20_000
const TABLE_COLUMN_KINDS = ['text', 'status', 'number', 'date', 'tags'] as const

export function normTable(raw: Fields): AppBlockOf<'table'> | null {
  const columns = firstOfEach(kept(raw.columns, column), ({ key }) => key)
  if (columns.length === 0) return null
  const keys = columns.map(({ key }) => key)
  const rows = firstOfEach(
    kept(listOf(raw.rows).slice(0, TABLE_MAX_ROWS), each => row(each, keys)),
    ({ id }) => id,
  )
  const known = { rows: new Set(rows.map(({ id }) => id)), columns: new Set(keys) }
  return {
    type: 'table',
    ...optionalTexts(raw, 'title', 'note'),
    columns,
    rows,
    statuses: firstOfEach(kept(raw.statuses, status), ({ id }) => id),
    views: firstOfEach(
      kept(raw.views, each => savedList(each, known)),
      ({ slug }) => slug,
    ),
    ...optional('sort', sort(raw.sort)),
    mode: raw.mode === 'board' ? 'board' : 'table',
    ...(isRecordLike(raw.ask) && { ask: optionalTexts(raw.ask, 'placeholder') }),
  }
}

function column(raw: Fields): AppTableColumn | null {
  if (!raw.key) return null
  return {
    key: textForm(raw.key),
    label: textForm(raw.label ?? raw.key),
    kind: oneOf(TABLE_COLUMN_KINDS, raw.kind) ?? 'text',
    ...(raw.optional ? { optional: true } : {}),
  }
}

function row(raw: Fields, keys: string[]): AppTableRow | null {
  if (!isFilled(raw.id)) return null
  const cells = recordOf(raw.cells)
  const { num } = raw
  return {
    id: textForm(raw.id),
    cells: Object.fromEntries(keys.map(key => [key, Object.hasOwn(cells, key) ? textForm(cells[key]) : ''])),
    ...(isFilled(raw.status) && { status: textForm(raw.status) }),
    ...(isRecordLike(num) && {
      num: Object.fromEntries(
        keys.filter(key => Object.hasOwn(num, key)).map(key => [key, filledNumber(num[key]) ?? null]),
      ),
    }),
    ...optionalTexts(raw, 'sub', 'note', 'accent'),
    ...(raw.search ? { search: textForm(raw.search).toLowerCase() } : {}),
  }
}

function status(raw: Fields): AppTableStatus | null {
  if (!raw.id) return null
  return {
    id: textForm(raw.id),
    label: textForm(raw.label || raw.id),
    ...optional('rank', filledNumber(raw.rank)),
    ...optionalTexts(raw, 'accent'),
  }
}

function savedList(raw: Fields, known: Record<'rows' | 'columns', Set<string>>): AppTableView | null {
  if (!raw.slug || !raw.name) return null
  const among = (ids: Set<string>, list: unknown) =>
    listOf(list)
      .map(id => textForm(id))
      .filter(id => ids.has(id))
  return {
    slug: textForm(raw.slug),
    name: textForm(raw.name),
    rowIds: among(known.rows, raw.rowIds),
    ...optional('sort', sort(raw.sort)),
    columns: among(known.columns, raw.columns),
    showNotes: Boolean(raw.showNotes),
    ...optionalTexts(raw, 'source'),
  }
}

function sort(raw: unknown): AppTableSort | undefined {
  const { by, dir } = recordOf(raw)
  return by ? { by: textForm(by), dir: dir === 'desc' ? 'desc' : 'asc' } : undefined
}

/** 0 and false are values here. */
const isFilled = (value: unknown) => isPresent(value) && value !== ''

const filledNumber = (value: unknown) => (isFilled(value) ? numericReading(value) : undefined)
