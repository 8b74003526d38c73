/** A page as the text that an agent reads. */
import { isRecord } from '../../base/json/json'

export interface Snapshot {
  url: string
  title: string
  text: string
  truncated: boolean
  elements: Entry[]
  /** Includes elements that aren't listed. */
  total: number
  /** Empty without a search. */
  query: string
  /** Counts the reads of this document. */
  snap: number
  scroll: { y: number; height: number; viewport: number }
}

interface Entry {
  ref: string
  kind: 'field' | 'link' | 'button' | 'frame'
  type?: string
  label: string
  value?: string
  options?: string[]
  optionsOmitted?: number
}

export interface ListedTab {
  /** The tab's position in the strip, from 1. */
  number: number
  id: number
  active: boolean
  title: string
  url: string
}

export function formatSnapshot(snapshot: Snapshot | undefined, tabs: ListedTab[] = []): string {
  if (!isRecord(snapshot)) return 'The page could not be read.'
  const { title, url, scroll, query, elements, total, text, truncated } = snapshot
  const lines = [`Page: ${title || '(no title)'}`, `Address: ${url}`]
  if (tabs.length > 1) lines.push(`Tabs (${tabs.length} open):`, ...tabs.map(tabLine))
  if (scroll.height > scroll.viewport)
    lines.push(`Scroll: ${scroll.y} of ${scroll.height - scroll.viewport} px`)

  const entries = elements.map(entryLine).join('\n')
  if (query)
    return [...lines, '', `Matches for "${query}" (use the number):`, entries || '(no matches)'].join('\n')

  lines.push('', 'Things to click or fill (use the number):', entries || '(none visible)')
  if (total > elements.length)
    lines.push(
      `(${total - elements.length} more not listed; use browser_find with words from the one you want)`,
    )
  lines.push('', 'Visible text:', text || '(empty)')
  if (truncated) lines.push('(text cut off; scroll or use browser_find to read further)')
  return lines.join('\n')
}

const tabLine = ({ number, id, active, title, url }: ListedTab) =>
  `  [tab ${number} id=${id}${active ? ' *' : ''}] ${title || url || 'New tab'} (${url || 'about:blank'})`

function entryLine(entry: Entry): string {
  const { ref, label, value, options = [], optionsOmitted } = entry
  return [
    `[${ref}] ${kindWord(entry)}: ${label || '(no label)'}`,
    value && `= "${value}"`,
    options.length > 0 && `(options: ${options.map(option => `"${option}"`).join(' | ')})`,
    optionsOmitted && `(${optionsOmitted} more options; use browser_find to search)`,
  ]
    .filter(Boolean)
    .join(' ')
}

function kindWord({ kind, type }: Entry): string {
  if (kind === 'field') return type ? `field (${type})` : 'field'
  return type === 'checkbox' || type === 'radio' ? type : kind
}
