/** Lists the page's tables, images, links, headings and controls, hidden ones too. */
import { webAddress } from '../page/controls.page.js'
import {
  all,
  attribute,
  clean,
  cut,
  distinctBy,
  firstTextOf,
  isDisabled,
  isSensitive,
  labelOf,
  REDACTED,
  redacted,
  shownText,
  tagAndRole,
  tagOf,
  withRole,
} from '../page/elements.page.js'
import { HEADINGS, levelOf } from '../page/outline.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

const CELLS = `th, td, ${withRole('cell', 'gridcell', 'columnheader', 'rowheader')}`
const CONTROLS = `button, input, textarea, select, [contenteditable="true"], ${withRole('button', 'checkbox', 'radio', 'textbox')}`

export function listTables() {
  const redactions = countedRedactions()
  /** @param {AnyElement[]} cells */
  const textsOf = cells => cells.map(cell => redactions.apply(shownText(cell), 120)).filter(Boolean)
  const tables = all(`table, ${withRole('table', 'grid')}`)
    .slice(0, 5)
    .map((table, position) => {
      const headers = textsOf(all('thead th, [role="columnheader"]', table).slice(0, 8))
      const rows = all('tr, [role="row"]', table).map(row => textsOf(all(CELLS, row)))
      const samples = rows.filter(cells => cells.length > 0).slice(0, 4)
      return {
        index: position + 1,
        caption: cut(clean(table.caption?.innerText) || firstTextOf(table, ['aria-label', 'title']), 160),
        headers: headers.slice(0, 6),
        rowCount: rows.length,
        columnCount: Math.max(headers.length, ...samples.map(cells => cells.length)),
        sampleRows: samples.map(cells => cells.slice(0, 6)),
      }
    })
    .filter(({ caption, headers, sampleRows }) => caption || headers.length > 0 || sampleRows.length > 0)
  return { tables, redactedCount: redactions.count, error: tables.length > 0 ? '' : 'no_browser_tables' }
}

export function listImages() {
  const redactions = countedRedactions()
  const elements = all('img, [role="img"], svg[aria-label]').slice(0, 24)
  const distinct = distinctBy(
    elements,
    image => imageAddress(image) || `${tagOf(image)}:${firstTextOf(image, ['aria-label', 'title'])}`,
  )
  const images = distinct
    .map(image => {
      const [tag, src, box] = [tagOf(image), imageAddress(image), image.getBoundingClientRect()]
      const sources = ['alt', 'aria-label', 'title', ...(tag === 'img' ? [] : ['textContent'])]
      return {
        tag,
        src,
        label: redactions.apply(labelOf(image, sources), 140),
        width: Math.round(image.naturalWidth || box.width),
        height: Math.round(image.naturalHeight || box.height),
      }
    })
    .filter(({ label, src }) => label || src)
    .slice(0, 12)
  const error = images.length > 0 ? '' : 'no_browser_images'
  return { images, redactedCount: redactions.count, totalSeen: elements.length, error }
}

export const listLinks = () =>
  [...document.links]
    .filter(link => link.href)
    .slice(0, 40)
    .map(link => ({
      text: cut(
        clean(link.innerText || link.textContent || attribute(link, 'aria-label') || link.title),
        160,
      ),
      href: cut(link.href, 220),
    }))

export const listHeadings = () =>
  all(HEADINGS)
    .map(heading => ({ level: levelOf(heading), text: cut(shownText(heading), 160) }))
    .filter(({ text }) => text)
    .slice(0, 40)

export const listControls = () =>
  all(CONTROLS)
    .slice(0, 40)
    .map(control => ({
      ...tagAndRole(control),
      type: attribute(control, 'type'),
      // A region's label is what was typed into it.
      label: redacted(firstTextOf(control, ['innerText', 'aria-label', 'placeholder', 'name', 'id']), 160),
      disabled: isDisabled(control),
    }))

/** Only for an `img`. Without query and fragment, which may hold a signature. @param {AnyElement} image */
function imageAddress(image) {
  const address = tagOf(image) === 'img' ? clean(image.currentSrc || image.src) : ''
  return cut(webAddress(address, document.baseURI).replace(/[?#].*/, ''), 220)
}

/** Checks a text only after it was cut. */
function countedRedactions() {
  const redactions = {
    count: 0,
    /** @param {string} text @param {number} longest */
    apply(text, longest) {
      const shown = cut(text, longest)
      if (!isSensitive(shown)) return shown
      redactions.count += 1
      return REDACTED
    },
  }
  return redactions
}
