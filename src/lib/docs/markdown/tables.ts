import { inlineMdToHtml } from './inlineHtml'
import { withSpacesOf } from './likeBefore'
import { isBlank } from './lineRules'
import { EDITABLE, orBreak, tag } from './markup'

/** Rows keep their own number of cells, and each cell its source: a table is saved cell by cell. */
export function renderTableHtml(raw: string): string {
  const [header, delimiter, ...body] = tableLines(raw)
  if (header === undefined || delimiter === undefined) return tag('p', {}, inlineMdToHtml(raw))
  const row = (name: 'th' | 'td', line: string) =>
    cellSources(line).map((source, index) =>
      tag(name, { 'data-md-raw': source, ...EDITABLE }, orBreak(inlineMdToHtml(cellText(source, index)))),
    )
  return tableHtml(
    row('th', header),
    body.map(line => row('td', line)),
  )
}

/** The cells are HTML already. */
export function tableHtml(header: string[], body: string[][]): string {
  const row = (cells: string[]) => `<tr>${cells.join('')}</tr>`
  const rows = body.map(row).join('')
  return `<table><thead>${row(header)}</thead>${rows && `<tbody>${rows}</tbody>`}</table>`
}

export const tableLines = (raw: string): string[] => raw.split('\n').filter(line => !isBlank(line))

export const splitTableRow = (row: string): string[] => cellSources(row).map(cellText)

/** The cells of a row as written, each up to the "|" behind it. Together they are the row. */
function cellSources(row: string): string[] {
  const sources = row.split(/(?<=(?<!\\)\|)/)
  // Blanks before the first "|" or behind the last aren't a cell.
  if (sources.length > 1 && sources[0]!.trim() === '|') sources.splice(0, 2, sources[0]! + sources[1]!)
  if (sources.length > 1 && isBlank(sources.at(-1)!)) sources.splice(-2, 2, sources.at(-2)! + sources.at(-1)!)
  return sources
}

const cellText = (source: string, index: number): string =>
  source
    .trim()
    .replace(index === 0 ? /^\||(?<!\\)\|$/g : /(?<!\\)\|$/, '')
    .replaceAll('\\|', '|')
    .trim()

/** The first row is the header. Short rows are filled with empty cells. */
export function writeTable(rows: string[][]): string {
  const columns = rows.reduce((most, row) => Math.max(most, row.length), 1)
  const filled = (row: string[], filler = '') =>
    writeTableRow(Array.from({ length: columns }, (_, column) => row[column] ?? filler))
  const [header = [], ...body] = rows
  return [filled(header), filled([], '---'), ...body.map(row => filled(row))].join('\n')
}

export const writeTableRow = (cells: string[]): string => `|${cells.map(writeCell).join('')}`

const writeCell = (text: string): string => ` ${escapeCell(text) || ' '} |`
const escapeCell = (text: string) => text.replaceAll('|', '\\|')

/** A cell's source with other words. It stays as wide as it was while there is room: many align their columns. */
export function rewriteCell(source: string, column: number, text: string): string {
  const start = column === 0 ? (/^\s*\|/.exec(source)?.[0] ?? '') : ''
  const [, inner = '', end = ''] = /^(.*?)((?:(?<!\\)\|)?\s*)$/s.exec(source.slice(start.length))!
  const [before, after] = [inner.trim(), escapeCell(text)]
  let left = /^\s?/.exec(inner)![0]
  let right = inner.slice(left.length)
  if (before) [left = '', right = ''] = inner.split(before)
  const fitted = (blanks: string) =>
    blanks.length > 1 ? ' '.repeat(Math.max(1, blanks.length + before.length - after.length)) : blanks
  if (left.length > right.length) left = fitted(left)
  else right = fitted(right)
  return start + (left + withSpacesOf(before, after) + right || ' ') + end
}
