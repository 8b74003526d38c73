/** Looks that an export needs written inline: some targets ignore stylesheets, and paper can’t be scrolled. */
import { bakeStyles, type Pairs } from './pairs'
import { PAPER } from './printCss'

/** What the margins leave of an A4 page, in pixels. */
const PAPER_WIDTH = 670
const FONT = ['font-size', 'font-weight']
const CARD = `border:1px solid ${PAPER.line};border-radius:12px;margin:0.4em 0`

export function bakeFlexRows(pairs: Pairs, rasterize: boolean): void {
  for (const { live, copied: row } of pairs('div')) {
    const { display, flexDirection, columnGap } = getComputedStyle(live)
    if (display !== 'flex' || !flexDirection.startsWith('row') || row.childElementCount < 2) continue
    for (const inner of pairs('div', row)) bakeStyles(inner.live, inner.copied, ...FONT)
    if (!rasterize) bakeStyles(live, row, 'display', 'align-items', 'justify-content', 'gap', 'flex-wrap')
    else if (row.hasAttribute('data-fleet-row')) fleetRowToTableRow(row)
    else rowToTable(row, Math.round(Number.parseFloat(columnGap)) || 12)
  }
}

/** A table that is too wide for paper is drawn smaller. */
export function bakeWideTables(pairs: Pairs): void {
  for (const { live, copied } of pairs('[data-md-table]')) {
    const isCutOff = live.scrollWidth > Math.max(live.clientWidth, PAPER_WIDTH)
    if (isCutOff) copied.style.zoom = `${PAPER_WIDTH / live.scrollWidth}`
  }
}

export function bakeStatCards(pairs: Pairs): void {
  for (const { copied: card } of pairs('[data-stat-card]')) {
    addStyle(card, `${CARD};display:inline-block;min-width:140px;padding:12px 16px`)
    for (const { live, copied } of pairs('[data-stat-label], [data-stat-value]', card)) {
      bakeStyles(live, copied, ...FONT)
      const isLabel = copied.hasAttribute('data-stat-label')
      addStyle(copied, isLabel ? `color:${PAPER.muted}` : 'line-height:1.1;margin-top:4px')
    }
  }
}

export function bakeProgressCards(pairs: Pairs): void {
  for (const { copied } of pairs('[data-progress-card]')) addStyle(copied, `${CARD};padding:12px 14px`)
  for (const { copied } of pairs('[data-progress-track]'))
    addStyle(
      copied,
      `height:8px;margin-top:8px;border-radius:999px;overflow:hidden;background:${PAPER.track}`,
    )
  for (const { live, copied } of pairs('[data-progress-fill]')) {
    addStyle(copied, 'height:100%;border-radius:999px')
    bakeStyles(live, copied, 'background-color')
  }
}

function rowToTable(row: HTMLElement, gap: number): void {
  const table = bareTable('0.4em')
  addStyle(table, 'width:auto;justify-self:start')
  const items = Array.from(row.childNodes).filter(node => node instanceof Element || node.textContent?.trim())
  addRow(table, items, gap, 'middle')
  row.replaceWith(table)
}

/** Rows that follow each other share one table: name, then detail and progress, then status. */
function fleetRowToTableRow(row: HTMLElement): void {
  const [name = '', ...rest] = Array.from(row.children)
    .filter(child => child.ariaHidden !== 'true')
    .map(child => child.textContent.trim())
  const status = rest.pop() ?? ''
  const before = row.previousElementSibling
  const table =
    before instanceof HTMLTableElement && 'fleetTable' in before.dataset ? before : bareTable('0.2em')
  table.dataset.fleetTable = ''
  addRow(table, [name, rest.join(' · '), status], 16, 'top')
  row.replaceWith(table)
}

function bareTable(margin: string): HTMLTableElement {
  const table = document.createElement('table')
  addStyle(table, `border:none;border-collapse:collapse;margin:${margin} 0`)
  return table
}

function addRow(table: HTMLTableElement, items: (Node | string)[], gap: number, align: string): void {
  const row = table.insertRow()
  items.forEach((item, at) => {
    const cell = row.insertCell()
    addStyle(cell, `border:none;vertical-align:${align};padding:0 ${at < items.length - 1 ? gap : 0}px 0 0`)
    cell.append(item)
  })
}

function addStyle(element: HTMLElement, declarations: string): void {
  element.style.cssText += `;${declarations}`
}
