/** Summaries of the page's tables, images, links, headings and controls. */
import { listOf, numberOf, recordsOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import { askPage, askPageForList, bounded, headingLevel, type PageActions, reasonOf } from '../bridge'
import { numbered, pageText } from '../copies'
import controlsCode from '../page/controls.page.js?raw'
import outline from '../page/outline.page.js?raw'
import { pageCode } from '../pageScript'
import content from './content.page.js?raw'
import {
  CONTROL_TEXTS,
  copying,
  flagged,
  kindAndLabel,
  type Summary,
  sentences,
  spokenName,
  telling,
} from './summary'

const call = pageCode(controlsCode, outline, content)

export const contentSummaryActions = {
  browser_tables_summary: telling(readVoiceBrowserTablesSummary),
  copy_browser_tables_summary: copying(readVoiceBrowserTablesSummary),
  browser_images_summary: telling(readVoiceBrowserImagesSummary),
  copy_browser_images_summary: copying(readVoiceBrowserImagesSummary),
  browser_links_summary: telling(readVoiceBrowserLinksSummary),
  copy_browser_links_summary: copying(readVoiceBrowserLinksSummary),
  browser_headings_summary: telling(readVoiceBrowserHeadingsSummary),
  copy_browser_headings_summary: copying(readVoiceBrowserHeadingsSummary),
  browser_controls_summary: telling(readVoiceBrowserControlsSummary),
  copy_browser_controls_summary: copying(readVoiceBrowserControlsSummary),
} satisfies PageActions

async function readVoiceBrowserTablesSummary(desktop: Desktop): Promise<Summary> {
  const { front, page } = await askPage(desktop, call('listTables'), 'Could not parse browser page tables.')
  const tables = recordsOf(page.tables)
    .slice(0, 5)
    .map((table, position) => ({
      index: numberOf(table.index) ?? position + 1,
      caption: compactVoiceText(table.caption, 120),
      headers: cellsOf(table.headers),
      rowCount: numberOf(table.rowCount),
      columnCount: numberOf(table.columnCount),
      sampleRows: listOf(table.sampleRows)
        .map(cellsOf)
        .filter(cells => cells.length > 0)
        .slice(0, 4),
    }))
  const first = tables[0] ?? fail(`Could not read browser page tables: ${reasonOf(page, 'no tables')}.`)
  const [count, redactedCount] = [tables.length, numberOf(page.redactedCount) ?? 0]
  const lines = tables.flatMap(({ index, caption, headers, rowCount, columnCount, sampleRows }) => [
    `Table ${index}${caption && `: ${caption}`} (${rowCount ?? '?'} rows x ${columnCount ?? '?'} columns)`,
    headers.length > 0 && `Headers: ${headers.join(' | ')}`,
    ...sampleRows.map((cells, position) => `Row ${position + 1}: ${cells.join(' | ')}`),
  ])
  const size = `${first.rowCount ?? '?'} rows by ${first.columnCount ?? '?'} columns`
  return {
    text: pageText(
      front,
      [`Tables (${count} shown):`, ...lines, redactedCount && `Redacted cells: ${redactedCount}`],
      3000,
    ),
    observed: { ...front, count, tables, redactedCount },
    ...sentences(
      count,
      'browser table summaries',
      `First table${first.caption && ` ${first.caption}`}: ${size}`,
    ),
  }
}

const cellsOf = (row: unknown) =>
  listOf(row)
    .map(cell => compactVoiceText(cell, 80))
    .filter(Boolean)
    .slice(0, 6)

async function readVoiceBrowserImagesSummary(desktop: Desktop): Promise<Summary> {
  const { front, page } = await askPage(desktop, call('listImages'), 'Could not parse browser page images.')
  const images = recordsOf(page.images)
    .map((image, position) => ({
      index: position + 1,
      ...bounded(image, { tag: 20, label: 140, src: 220 }),
      width: numberOf(image.width) ?? 0,
      height: numberOf(image.height) ?? 0,
    }))
    .filter(({ label, src }) => label || src)
    .slice(0, 12)
  const first = images[0] ?? fail(`Could not read browser page images: ${reasonOf(page, 'no images')}.`)
  const [count, redactedCount] = [images.length, numberOf(page.redactedCount) ?? 0]
  const lines = images.map(({ index, label, src, width, height }) => {
    const size = width && height ? ` (${width}x${height})` : ''
    return `${index}. ${label || src}${size}${label && src && ` - ${src}`}`
  })
  return {
    text: pageText(
      front,
      [`Images (${count} shown):`, ...lines, redactedCount && `Redacted image fields: ${redactedCount}`],
      3000,
    ),
    observed: { ...front, count, images, redactedCount, totalSeen: numberOf(page.totalSeen) ?? count },
    ...sentences(count, 'browser image summaries', `First image: ${spokenName(first.label, first.src)}`),
  }
}

async function readVoiceBrowserLinksSummary(desktop: Desktop): Promise<Summary> {
  const { front, items } = await askPageForList(
    desktop,
    call('listLinks'),
    'Could not parse browser page links.',
  )
  const links = items
    .map(link => bounded(link, { text: 100, href: 180 }))
    .filter(({ href }, position, all) => href && all.findIndex(link => link.href === href) === position)
    .slice(0, 20)
  const first = links[0] ?? fail('No page links found.')
  const lines = numbered(links.map(({ text, href }) => (text ? `${text} - ${href}` : href)))
  return {
    text: pageText(front, [`Links (${links.length} shown):`, ...lines], 3000),
    observed: { ...front, count: links.length, links },
    ...sentences(links.length, 'browser page links', `First link: ${spokenName(first.text, first.href)}`),
  }
}

async function readVoiceBrowserHeadingsSummary(desktop: Desktop): Promise<Summary> {
  const { front, items } = await askPageForList(
    desktop,
    call('listHeadings'),
    'Could not parse browser page headings.',
  )
  const headings = items
    .map(heading => ({ level: headingLevel(heading), ...bounded(heading, { text: 140 }) }))
    .filter(({ text }) => text)
    .slice(0, 30)
  const first = headings[0] ?? fail('No page headings found.')
  const lines = headings.map(({ level, text }) => `${'  '.repeat(level - 1)}H${level}: ${text}`)
  return {
    text: pageText(front, [`Headings (${headings.length} shown):`, ...lines], 2500),
    observed: { ...front, count: headings.length, headings },
    ...sentences(headings.length, 'browser page headings', `First heading: ${spokenName(first.text)}`),
  }
}

async function readVoiceBrowserControlsSummary(desktop: Desktop): Promise<Summary> {
  const { front, items } = await askPageForList(
    desktop,
    call('listControls'),
    'Could not parse browser page controls.',
  )
  const controls = items
    .slice(0, 25)
    .map(control => ({ ...bounded(control, CONTROL_TEXTS), disabled: control.disabled === true }))
  const { label, role, type, tag } = controls[0] ?? fail('No page controls found.')
  const lines = numbered(
    controls.map(control => kindAndLabel(control) + flagged(control.disabled && 'disabled')),
  )
  return {
    text: pageText(front, [`Controls (${controls.length} shown):`, ...lines], 3000),
    observed: { ...front, count: controls.length, controls },
    ...sentences(
      controls.length,
      'browser page controls',
      `First control: ${spokenName(label, role, type, tag)}`,
    ),
  }
}
