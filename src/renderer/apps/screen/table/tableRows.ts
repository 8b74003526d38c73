/** Which rows and columns of a table are shown, and in which order. */
import type { AppTable, AppTableRow, AppTableSort, AppTableStatus } from '../../../../types'

export interface TableChoices {
  mode: AppTable['mode']
  filter: string
  /** A saved list's slug. */
  view?: string
  status?: string
  /** Chosen by pressing a header; otherwise the saved list's order is used, else the table's. */
  sort?: AppTableSort
}

export function tableAsChosen(table: AppTable, choices: TableChoices) {
  const view = table.views.find(({ slug }) => slug === choices.view)
  const inView = view && new Set(view.rowIds)
  const named = view?.columns ?? []
  const sort = choices.sort ?? view?.sort ?? table.sort
  const words = choices.filter.toLowerCase().split(/\s+/).filter(Boolean)
  // Ignores a status that a reload has removed, as it has no chip to deselect it.
  const status = table.statuses.find(({ id }) => id === choices.status)?.id

  const found = inTieBreakOrder(table.rows).filter(
    row => (!inView || inView.has(row.id)) && words.every(word => searchTextOf(row).includes(word)),
  )
  const counts = new Map<string | undefined, number>()
  for (const row of found) counts.set(row.status, (counts.get(row.status) ?? 0) + 1)
  const rows = status ? found.filter(row => row.status === status) : found
  return {
    view,
    sort,
    /** By status, regardless of the selected one. */
    counts,
    // The first column names the row, so it always shows.
    columns: table.columns.filter(({ key, optional }, index) =>
      named.length > 0 ? index === 0 || named.includes(key) : !optional,
    ),
    rows: sortTableRows(rows, sort, table),
  }
}

/** Stable: rows with equal keys keep their order. Those without a key come last in both directions. */
function sortTableRows(rows: AppTableRow[], sort: AppTableSort | undefined, { columns, statuses }: AppTable) {
  const by = sort?.by ?? 'status'
  const isStatus = by === 'status' || columns.some(({ key, kind }) => key === by && kind === 'status')
  const keyOf = isStatus && statuses.some(({ rank }) => rank !== undefined) ? rankIn(statuses) : cellKey(by)
  const direction = sort?.dir === 'desc' ? -1 : 1
  return rows
    .map(row => ({ row, key: keyOf(row) }))
    .sort(({ key: one }, { key: other }) => {
      if (one === undefined || other === undefined)
        return Number(one === undefined) - Number(other === undefined)
      if (typeof one !== typeof other) return typeof one === 'number' ? -1 : 1
      return direction * (typeof one === 'number' ? one - Number(other) : one.localeCompare(String(other)))
    })
    .map(({ row }) => row)
}

function rankIn(statuses: AppTableStatus[]) {
  const ranks = new Map<string | undefined, number | undefined>(statuses.map(({ id, rank }) => [id, rank]))
  return (row: AppTableRow) => ranks.get(row.status)
}

/** A number of null means that the cell has no value, whatever its text. */
const cellKey =
  (key: string) =>
  ({ num, cells }: AppTableRow) =>
    num && Object.hasOwn(num, key)
      ? (num[key] ?? undefined)
      : (Object.hasOwn(cells, key) && cells[key]) || undefined

const searchTextOf = (row: AppTableRow) => row.search ?? Object.values(row.cells).join(' ').toLowerCase()

const tieBreakOrders = new WeakMap<AppTableRow[], AppTableRow[]>()

/** The latest touched first, then by name. Done once, so that each sort compares only one key. */
function inTieBreakOrder(rows: AppTableRow[]): AppTableRow[] {
  const ordered =
    tieBreakOrders.get(rows) ??
    rows.toSorted(
      ({ cells: one }, { cells: other }) =>
        (other.last_touch ?? '').localeCompare(one.last_touch ?? '') ||
        (one.name ?? '').localeCompare(other.name ?? ''),
    )
  tieBreakOrders.set(rows, ordered)
  return ordered
}
