/** Finds the element that a spoken name means, among those that the person can get at. */
import { all, attribute, isVisible, labelOf, labelsOf, normalized, textFrom } from './elements.page.js'

/** @import { AnyElement } from './elements.page.js' */

const MODAL = 'dialog:modal, [aria-modal="true"]'
const WITHHELD = '[inert], [aria-hidden="true"]'
/** Drawn widgets have the real one lie beneath them, transparent or tiny. */
const UNDERLAID = `select, ${['checkbox', 'radio', 'range', 'color', 'date'].map(type => `input[type="${type}" i]`)}`

/**
 * Whether the person sees it and can use it: not behind an open dialog, not folded away, and none of the twins and traps
 * that pages keep for programs.
 * @param {AnyElement} element
 */
export const isReachable = element =>
  isVisible(element) &&
  element.checkVisibility?.() !== false &&
  isInSight(element) &&
  !isWithheld(element) &&
  isInFront(element)

/** @param {AnyElement} element @returns {boolean} */
function isInSight(element) {
  if (element.matches(UNDERLAID)) return !isOffPage(element) || labelsOf(element).some(isInSight)
  const { width, height } = element.getBoundingClientRect()
  const isSpeck = width <= 1 && height <= 1
  return !isSpeck && !isOffPage(element) && !(element.matches('input, textarea') && isTransparent(element))
}

/** No scrolling leads there. @param {AnyElement} element */
function isOffPage(element) {
  let { right, bottom } = element.getBoundingClientRect()
  for (let around = element.parentElement; around; around = around.parentElement) {
    right += around.scrollLeft
    bottom += around.scrollTop
  }
  return bottom <= 0 || (right <= 0 && getComputedStyle(document.documentElement).direction === 'ltr')
}

/** @param {AnyElement} element */
const isTransparent = element =>
  element.checkVisibility?.({ opacityProperty: true, checkOpacity: true }) === false

/** A drawn list takes its choice through the native one that it hides: there, the widget around that is asked. @param {AnyElement} element */
function isWithheld(element) {
  const by = element.closest(WITHHELD)
  const isTwin =
    element.matches('select') &&
    (by === element ? element.tabIndex < 0 : Number(by?.getBoundingClientRect().width) <= 1)
  return Boolean(isTwin ? by?.parentElement?.closest(WITHHELD) : by)
}

/** No dialog is open, or it lies in the topmost one or in a list that this has opened beside itself. @param {AnyElement} element */
function isInFront(element) {
  const dialogs = all(MODAL).filter(isOpen)
  const dialog = dialogs.findLast(isOnTop) ?? dialogs.at(-1)
  if (!dialog || dialog.contains(element)) return true
  return all('[aria-controls], [aria-owns]', dialog)
    .flatMap(opener => [attribute(opener, 'aria-controls'), attribute(opener, 'aria-owns')])
    .some(id => id && element.closest(`#${CSS.escape(id)}`))
}

/** Many stay in the page while they are closed, transparent or beside the window. Some have no size but that of their parts. @param {AnyElement} dialog */
const isOpen = dialog =>
  !dialog.closest(WITHHELD) &&
  !isTransparent(dialog) &&
  [dialog, ...all('*', dialog)].some(part => isVisible(part) && isInWindow(part))

/** @param {Element} element */
function isInWindow(element) {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return right > 0 && bottom > 0 && left < innerWidth && top < innerHeight
}

/** @param {Element} dialog */
function isOnTop(dialog) {
  const { left, right, top, bottom } = dialog.getBoundingClientRect()
  const middle = (/** @type {number} */ from, /** @type {number} */ to, /** @type {number} */ most) =>
    (Math.max(from, 0) + Math.min(to, most)) / 2
  return dialog.contains(
    document.elementFromPoint(middle(left, right, innerWidth), middle(top, bottom, innerHeight)),
  )
}

/** 0 when they are equal, 1 when the label starts so, 2 when it holds it, else -1. @param {string} label @param {string} query */
export function rankOf(label, query) {
  const [text, wanted] = [normalized(label), normalized(query)]
  return [text === wanted, text.startsWith(wanted), text.includes(wanted)].indexOf(true)
}

/** Whether one of the texts that people read is just that name. @param {AnyElement} element @param {string} query @param {string[]} sources */
export const isCalled = (element, query, sources) =>
  sources.some(
    source =>
      !['name', 'id', 'type'].includes(source) && normalized(textFrom(element, source)) === normalized(query),
  )

/**
 * The reachable element whose label fits a spoken name best; of equals, the earliest. `index` counts from 1. Where people
 * read just that name on one that isn't allowed, nothing else is taken for it: "save" is not "Save as new".
 * @param {AnyElement[]} elements @param {string} query @param {string[]} sources
 * @param {(element: AnyElement, label: string) => boolean} isAllowed
 */
export function bestNamed(elements, query, sources, isAllowed) {
  let best = null
  let bestRank = Infinity
  for (const [position, element] of elements.entries()) {
    const label = labelOf(element, sources)
    const score = rankOf(label, query)
    if (score < 0) continue
    const isNamesake = isCalled(element, query, sources)
    // Most labels repeat themselves or begin with an id, and are no worse a name for it.
    const rank = score > 0 && isNamesake ? 0.5 : score
    if (rank >= bestRank) continue
    if (isAllowed(element, label)) {
      if (!isReachable(element)) continue
      best = { element, label, index: position + 1, score }
      bestRank = rank
    } else if (isNamesake && bestRank >= 1 && isReachable(element)) {
      best = null
      bestRank = 1
    }
    if (bestRank === 0) break
  }
  return best
}
