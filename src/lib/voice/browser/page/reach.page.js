/** Which elements the person sees and can use. */
import { all, attribute, isVisible, labelsOf, scrollToMiddle } from './elements.page.js'

/** @import { AnyElement } from './elements.page.js' */

const MODAL = 'dialog:modal, [aria-modal="true"]'
const WITHHELD = '[inert], [aria-hidden="true"]'
/** A drawn widget may lie over the real element, which is transparent or tiny. */
const UNDERLAID = `select, ${['checkbox', 'radio', 'range', 'color', 'date'].map(type => `input[type="${type}" i]`)}`

/**
 * Whether the person can see and use the element: not behind an open dialog, not folded away, and none of the twins and
 * traps that pages keep for programs.
 * @param {AnyElement} element
 */
export const isReachable = element =>
  isVisible(element)
    ? element.checkVisibility?.() !== false &&
      isInSight(element) &&
      !isWithheld(element) &&
      isInFront(element)
    : // A box that is drawn by its label alone is ticked through that.
      element.matches('input[type="checkbox" i], input[type="radio" i]') &&
      labelsOf(element).some(isReachable)

/** False for the native list behind a drawn one. @param {AnyElement} element */
export const takesFocusByHand = element =>
  isVisible(element) && isReachable(element) && !element.closest(WITHHELD)

/** A dialog drawn by the page may leave the focus on an element below itself. @param {AnyElement} element */
export const isBehindDialog = element => !isInFront(element) && isCovered(element)

/** So tiny that it is there only for screen readers. @param {Element} element */
export function isSpeck(element) {
  const { width, height } = element.getBoundingClientRect()
  return width <= 1 && height <= 1
}

/** @param {AnyElement} element @returns {boolean} */
function isInSight(element) {
  if (element.matches(UNDERLAID)) return isScrolledTo(element) || labelsOf(element).some(isInSight)
  return (
    !isSpeck(element) &&
    isScrolledTo(element) &&
    !(element.matches('input, textarea') && isTransparent(element))
  )
}

/** @type {['left' | 'top', 'right' | 'bottom', 'overflowX' | 'overflowY', 'scrollLeft' | 'scrollTop'][]} */
const AXES = [
  ['left', 'right', 'overflowX', 'scrollLeft'],
  ['top', 'bottom', 'overflowY', 'scrollTop'],
]

/**
 * Whether scrolling leads to the element. Nobody can scroll what hides its overflow, such as a folded panel or a row of
 * slides, or beyond the left and upper edges.
 * @param {AnyElement} element
 */
function isScrolledTo(element) {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const box = { left, right, top, bottom }
  let part = element
  while (part !== document.body && part !== document.documentElement) {
    const { position } = getComputedStyle(part)
    if (position === 'fixed') return isInWindow(part) && isBoxInWindow(box)
    const around = /** @type {AnyElement} */ (
      (position === 'absolute' ? part.offsetParent : part.parentElement) ?? document.body
    )
    const [frame, style] = [around.getBoundingClientRect(), getComputedStyle(around)]
    for (const [from, to, overflow, offset] of around === document.body ? [] : AXES) {
      if (style[overflow] === 'visible') continue
      const isHidden = hidesOverflow(style[overflow])
      const isBefore = style.direction === 'ltr' && box[to] + (isHidden ? 0 : around[offset]) < frame[from]
      if (isBefore || (isHidden && box[from] >= frame[to])) return false
      if (!isHidden) [box[from], box[to]] = [frame[from], frame[to]]
    }
    part = around
  }
  // A dialog may stop the page from scrolling down, but only while it is open.
  const [body, root] = [document.body, document.documentElement]
  const styles = [body, root].map(page => getComputedStyle(page))
  const isBeside = box.left >= innerWidth && styles.some(({ overflowX }) => hidesOverflow(overflowX))
  // Either `html` or `body` may scroll.
  const isBefore =
    box.right + root.scrollLeft + body.scrollLeft <= 0 && styles.every(({ direction }) => direction === 'ltr')
  return box.bottom + root.scrollTop + body.scrollTop > 0 && !isBefore && !isBeside
}

/** @param {string} overflow */
const hidesOverflow = overflow => ['hidden', 'clip'].includes(overflow)

/** @param {AnyElement} element */
const isTransparent = element =>
  element.checkVisibility?.({ opacityProperty: true, checkOpacity: true }) === false

/** A drawn list hides the native one that holds its choice: for that one, the widget around it decides. @param {AnyElement} element */
function isWithheld(element) {
  const by = element.closest(WITHHELD)
  const isTwin =
    element.matches('select') &&
    (by === element ? element.tabIndex < 0 : Number(by?.getBoundingClientRect().width) <= 1)
  return Boolean(isTwin ? by?.parentElement?.closest(WITHHELD) : by)
}

/**
 * Whether no open dialog blocks the element, or it lies in the topmost one or in a list that this has opened.
 * @param {AnyElement} element
 */
function isInFront(element) {
  const dialogs = all(MODAL).filter(isOpen)
  const dialog = dialogs.findLast(isOnTop) ?? dialogs.at(-1)
  if (!dialog || dialog.contains(element) || leavesFree(dialog, element)) return true
  return all('[aria-controls], [aria-owns]', dialog)
    .flatMap(opener => [attribute(opener, 'aria-controls'), attribute(opener, 'aria-owns')])
    .some(id => id && element.closest(`#${CSS.escape(id)}`))
}

/**
 * Consent bars and chat boxes call themselves modal, but people go on beside them: these leave the middle of the window
 * free, without a backdrop.
 * @param {AnyElement} dialog @param {AnyElement} element
 */
function leavesFree(dialog, element) {
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2)
  if (dialog.matches(':modal') || dialog.contains(middle) || isOverlay(middle, element)) return false
  return !isCovered(element) || dialog.contains(elementAtMiddle(element))
}

/** Many closed dialogs stay in the page, transparent or outside the window. Some have no size, but their parts do. @param {AnyElement} dialog */
const isOpen = dialog =>
  !dialog.closest(WITHHELD) &&
  !isTransparent(dialog) &&
  [dialog, ...all('*', dialog)].some(part => isVisible(part) && isInWindow(part))

/** Covered by an element other than its parts. False outside the window. @param {AnyElement} element */
export function isCovered(element) {
  const on = elementAtMiddle(element)
  const own = [element, ...labelsOf(element)]
  return on !== null && !on.contains(element) && !own.some(part => part.contains(on))
}

/**
 * Whether something fixed covers the element, such as a consent banner over the whole page. Scrolls to it, so only for
 * callers that will change it.
 * @param {AnyElement} element
 */
export function isBelowOverlay(element) {
  if (isInWindow(element) && !isCovered(element)) return false
  scrollToMiddle(element)
  return isCovered(element) && isOverlay(elementAtMiddle(element), element)
}

/** Whether `part` stays in place while the page scrolls, and `element` isn't inside it. @param {Element | null} part @param {AnyElement} element */
function isOverlay(part, element) {
  while (part && !['fixed', 'sticky'].includes(getComputedStyle(part).position)) part = part.parentElement
  return part !== null && !part.contains(element)
}

/** @param {Element} element */
const isInWindow = element => isBoxInWindow(element.getBoundingClientRect())

/** @param {Record<'left' | 'right' | 'top' | 'bottom', number>} box */
const isBoxInWindow = ({ left, right, top, bottom }) =>
  right > 0 && bottom > 0 && left < innerWidth && top < innerHeight

/** @param {Element} dialog */
const isOnTop = dialog => dialog.contains(elementAtMiddle(dialog))

/** The topmost element at the middle of the element's visible part. @param {Element} element */
function elementAtMiddle(element) {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const [x, y] = [
    Math.max(left, 0) + Math.min(right, innerWidth),
    Math.max(top, 0) + Math.min(bottom, innerHeight),
  ]
  return isInWindow(element) ? document.elementFromPoint(x / 2, y / 2) : null
}
