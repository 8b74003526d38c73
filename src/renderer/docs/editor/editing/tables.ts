import { splitTableRow, writeTableRow } from '../../../../lib/docs/markdown/tables'
import { alignColumns } from '../roundTrip/drawMarkdown'
import { forgetSource } from '../roundTrip/sourceBefore'
import { caretToEnd, element, emptyParagraph, placeCaret } from './caret'

type Cell = HTMLTableCellElement

/** In reading order. Going on from the last cell adds a row. */
export function moveTableCell(cell: Cell, backwards: boolean): boolean {
  const cells = Array.from(tableOf(cell).querySelectorAll('th, td'))
  const next = cells[cells.indexOf(cell) + (backwards ? -1 : 1)]
  if (next) caretToEnd(next)
  else if (!backwards) addRowBelow(cell)
  return Boolean(next) || !backwards
}

/** Up or down a column, and at its end out of the table. */
export function moveTableRow(cell: Cell, step: -1 | 1): void {
  const row = tableOf(cell).rows[rowOf(cell).rowIndex + step]
  if (row) caretToEnd(row.cells[cell.cellIndex] ?? row.lastElementChild!)
  else leaveTable(cell, step)
}

function leaveTable(cell: Cell, step: -1 | 1): void {
  const wrapper = wrapperOf(cell)
  const beside = step < 0 ? wrapper.previousElementSibling : wrapper.nextElementSibling
  const isWritable = beside instanceof HTMLElement && beside.isContentEditable
  const line = isWritable
    ? beside
    : wrapper.insertAdjacentElement(step < 0 ? 'beforebegin' : 'afterend', emptyParagraph())!
  if (step < 0) caretToEnd(line)
  else placeCaret(line, 0)
}

export function addRowBelow(cell: Cell): void {
  const table = tableOf(cell)
  const row = (table.tBodies[0] ?? table.createTBody()).insertRow(rowOf(cell).rowIndex)
  row.append(...Array.from(table.rows[0]!.cells, () => emptyCell('td')))
  alignColumns(wrapperOf(cell))
  placeCaret(row.cells[0]!, 0)
}

export function addColumnAfter(cell: Cell): void {
  const column = cell.cellIndex
  for (const row of tableOf(cell).rows) row.cells[column]?.after(emptyCell(row.rowIndex === 0 ? 'th' : 'td'))
  spliceDelimiters(cell, column + 1, 0, '---')
  placeCaret(cell.nextElementSibling!, 0)
}

export const canRemoveRow = (cell: Cell): boolean => cell.localName === 'td'
export const canRemoveColumn = (cell: Cell): boolean => tableOf(cell).rows[0]!.cells.length > 1

export function removeRow(cell: Cell): void {
  moveTableRow(cell, -1)
  rowOf(cell).remove()
}

export function removeColumn(cell: Cell): void {
  const column = cell.cellIndex
  caretToEnd(cell.previousElementSibling ?? cell.nextElementSibling ?? tableOf(cell).rows[0]!.cells[1]!)
  spliceDelimiters(cell, column, 1)
  for (const row of tableOf(cell).rows) row.cells[column]?.remove()
}

export function removeTable(cell: Cell): void {
  const paragraph = emptyParagraph()
  wrapperOf(cell).replaceWith(paragraph)
  placeCaret(paragraph, 0)
}

/** Each column keeps its alignment. The rows are written anew: one that began or ended without a "|" may need it now. */
function spliceDelimiters(cell: Cell, column: number, removed: number, ...added: string[]): void {
  const { dataset } = wrapperOf(cell)
  dataset.mdAlign = writeTableRow(splitTableRow(dataset.mdAlign!).toSpliced(column, removed, ...added))
  for (const each of tableOf(cell).querySelectorAll<Cell>('th, td')) forgetSource(each)
}

const emptyCell = (name: 'th' | 'td') =>
  Object.assign(element(name, element('br')), { contentEditable: 'true' })
const rowOf = (cell: Cell) => cell.closest('tr')!
const tableOf = (cell: Cell) => cell.closest('table')!
const wrapperOf = (cell: Cell) => cell.closest<HTMLElement>('[data-md-table]')!
