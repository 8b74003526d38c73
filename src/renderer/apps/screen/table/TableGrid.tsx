import { ArrowDown, ArrowUp } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { AppTable, AppTableColumn, AppTableRow, AppTableSort } from '../../../../types'
import { Dot } from '../cards/Dot'
import { useScreenHost } from '../screenHost'

const TALLEST = 560
const LINE = 18
const ROW_PADDING = 18
const SPARE_ROWS = 10
/** A text with more characters probably needs a second line. */
const LONG_TEXT = 28

interface Props {
  table: AppTable
  columns: AppTableColumn[]
  rows: AppTableRow[]
  sort?: AppTableSort
  showsNotes: boolean
  onSort: (sort: AppTableSort) => void
}

/** All rows have the same height, so the visible ones can be computed, and only those are drawn. */
export function TableGrid({ table, columns, rows, sort, showsNotes, onSort }: Props) {
  const { opener } = useScreenHost()
  const height = useMemo(() => linesOf(table, showsNotes) * LINE + ROW_PADDING, [table, showsNotes])
  const [topRow, setTopRow] = useState(0)
  const count = Math.ceil(TALLEST / height) + 2 * SPARE_ROWS
  const from = Math.max(0, Math.min(topRow - SPARE_ROWS, rows.length - count))
  const shown = rows.slice(from, from + count)

  return (
    <div
      className="apps-table-grid"
      style={{ maxHeight: TALLEST }}
      onScroll={event => setTopRow(Math.floor(event.currentTarget.scrollTop / height))}
    >
      <table
        aria-label={table.title}
        aria-rowcount={rows.length + 1}
        style={{ minWidth: 80 + columns.length * 110 }}
      >
        <thead>
          <tr>
            {columns.map(({ key, label, kind }) => {
              const dir = sort?.by === key ? sort.dir : undefined
              return (
                <th key={key} data-kind={kind} aria-sort={dir && `${dir}ending`}>
                  <button
                    type="button"
                    onClick={() => onSort({ by: key, dir: dir === 'asc' ? 'desc' : 'asc' })}
                  >
                    {label}
                    {dir && (dir === 'asc' ? <ArrowUp /> : <ArrowDown />)}
                  </button>
                </th>
              )
            })}
          </tr>
        </thead>
        <tbody>
          <tr style={{ height: from * height }} />
          {shown.map((row, at) => {
            const open = opener(row.id, row.cells[table.columns[0]!.key] || row.id)
            return (
              <tr
                // Keyed by position: a new order only changes texts, and creates no rows.
                key={from + at}
                style={{ height }}
                aria-rowindex={from + at + 2}
                data-opens={open && ''}
                onClick={open}
              >
                {columns.map((column, index) => (
                  <td key={column.key} data-kind={column.kind}>
                    {index === 0 && open ? (
                      // For keyboard users; its click bubbles to the row.
                      <button type="button">{cell(table, row, column, true, showsNotes)}</button>
                    ) : (
                      cell(table, row, column, index === 0, showsNotes)
                    )}
                  </td>
                ))}
              </tr>
            )
          })}
          <tr style={{ height: (rows.length - from - shown.length) * height }} />
        </tbody>
      </table>
      {rows.length === 0 && (
        <div className="apps-empty">{table.rows.length > 0 ? 'No rows match.' : 'No rows yet.'}</div>
      )}
    </div>
  )
}

function cell(
  { statuses }: AppTable,
  row: AppTableRow,
  { key, kind }: AppTableColumn,
  isFirst: boolean,
  showsNotes: boolean,
) {
  const text = row.cells[key] ?? ''
  if (kind === 'status')
    return (
      text && (
        <span className="apps-badge">
          <Dot color={row.accent ?? statuses.find(({ id }) => id === row.status)?.accent} />
          {text}
        </span>
      )
    )
  if (kind === 'tags') {
    const tags = text.split(',').flatMap(tag => tag.trim() || [])
    return (
      tags.length > 0 && (
        <span className="apps-table-tags" title={tags.join(', ')}>
          <span className="apps-badge">{tags[0]}</span>
          {tags.length > 1 && <small>+{tags.length - 1}</small>}
        </span>
      )
    )
  }
  if (isFirst)
    return (
      <span className="apps-lines">
        <b>{text}</b>
        {row.sub && <small>{row.sub}</small>}
        {showsNotes && row.note && <small title={row.note}>{row.note}</small>}
      </span>
    )
  return (
    <span className="apps-table-text" title={text}>
      {text}
    </span>
  )
}

function linesOf({ rows, columns }: AppTable, showsNotes: boolean): number {
  const texts = columns.slice(1).filter(({ kind }) => kind === 'text')
  const under = Number(rows.some(row => row.sub)) + Number(showsNotes)
  if (under > 0) return 1 + under
  return rows.some(({ cells }) => texts.some(({ key }) => cells[key]!.length > LONG_TEXT)) ? 2 : 1
}
