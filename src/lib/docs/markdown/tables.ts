import { inlineMdToHtml } from './inlineHtml'
import { isBlank } from './lineRules'
import { EDITABLE, orBreak, tag } from './markup'

/** Rows keep their own number of cells. */
export function renderTableHtml(raw: string): string {
  const [header, delimiter, ...body] = tableLines(raw).map(splitTableRow)
  if (!header || !delimiter) return tag('p', {}, inlineMdToHtml(raw))
  return tableHtml(header, body, (name, cell) => tag(name, EDITABLE, orBreak(inlineMdToHtml(cell))))
}

export function tableHtml(
  header: string[],
  body: string[][],
  drawCell: (name: 'th' | 'td', cell: string) => string,
): string {
  const row = (name: 'th' | 'td', cells: string[]) =>
    `<tr>${cells.map(cell => drawCell(name, cell)).join('')}</tr>`
  const rows = body.map(cells => row('td', cells)).join('')
  return `<table><thead>${row('th', header)}</thead>${rows && `<tbody>${rows}</tbody>`}</table>`
}

export const tableLines = (raw: string): string[] => raw.split('\n').filter(line => !isBlank(line))

export const splitTableRow = (row: string): string[] =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map(cell => cell.replaceAll('\\|', '|').trim())

/** The first row is the header. Every row is cut or filled to the number of columns. */
export function writeTable(
  [header = [], ...body]: string[][],
  columns: number,
  delimiters: string[] = [],
): string {
  const line = (cells: string[], filler: string) =>
    `| ${Array.from({ length: columns }, (_, column) => cells[column]?.replaceAll('|', '\\|') || filler).join(' | ')} |`
  return [line(header, ' '), line(delimiters, '---'), ...body.map(cells => line(cells, ' '))].join('\n')
}
