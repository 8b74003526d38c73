import Papa from 'papaparse'
import { escapeHtml, tag } from './markup'
import { tableHtml, writeTable } from './tables'

export const parseCsvRows = (text: string): string[][] =>
  Papa.parse<string[]>(text, { skipEmptyLines: 'greedy', delimitersToGuess: [',', ';', '\t'] }).data

/** Null when there are no rows. */
export function csvToMarkdownTable(text: string): string | null {
  const rows = parseCsvRows(text)
  if (rows.length === 0) return null
  return writeTable(
    rows.map(row => row.map(cell => cell.replaceAll('\\', '\\\\').replace(/\r?\n/g, '<br>').trim())),
  )
}

/** Empty when there is nothing to show. */
export function renderCsvBlockHtml(body: string): string {
  const [header, ...rows] = parseCsvRows(body)
  const cells = (name: string, row: string[]) => row.map(cell => tag(name, {}, escapeHtml(cell)))
  return header
    ? tableHtml(
        cells('th', header),
        rows.map(row => cells('td', row)),
      )
    : ''
}
