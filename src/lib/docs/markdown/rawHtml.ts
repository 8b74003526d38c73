import { leadingTagOf } from './lineRules'

const GRID_OPENING = '<div class="md-cols">'

/**
 * The markdown of each column of a grid. A grid is saved from its columns alone, so one that holds anything else
 * (markup between them, a division inside one) counts as plain HTML and is kept as it is.
 */
export function parseColsHtml(source: string): string[] | undefined {
  const text = source.trim()
  if (!text.startsWith(GRID_OPENING) || !text.endsWith('</div>')) return
  const pieces = text.slice(GRID_OPENING.length, -'</div>'.length).split('</div>')
  if (pieces.pop()!.trim() || pieces.length === 0) return
  const columns: string[] = []
  for (const piece of pieces) {
    const column = /^\s*<div>(.*)$/s.exec(piece)?.[1]
    if (column === undefined || /<\/?div\b/i.test(column)) return
    columns.push(column.trim())
  }
  return columns
}

export const writeCols = (columns: string[]): string =>
  [GRID_OPENING, ...columns.map(column => `<div>${column}</div>`), '</div>'].join('\n')

/** Whether the leading tag is closed as often as it is opened. */
export function isBalancedHtml(source: string): boolean {
  const name = leadingTagOf(source)
  if (!name || source.trimStart().startsWith('</')) return false
  const count = (pattern: string) => source.match(new RegExp(pattern, 'gi'))?.length ?? 0
  return count(`<${name}(?=[\\s/>]|$)`) === count(`</${name}\\s*>`)
}
