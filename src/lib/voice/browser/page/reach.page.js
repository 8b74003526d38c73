/** Which elements the person sees and can use. */
import { all, attribute, isVisible, labelsOf, scrollToMiddle } from './elements.page.js'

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
  isVisible(element)
    ? element.checkVisibility?.() !== false &&
      isInSight(element) &&
      !isWithheld(element) &&
      isInFront(element)
    : // A box that is drawn by its label alone is ticked through that.
      element.matches('input[type="checkbox" i], input[type="radio" i]') &&
      labelsOf(element).some(isReachable)

/** Not so the native list behind a drawn one. @param {AnyElement} element */
export const takesFocusByHand = element =>
  isVisible(element) && isReachable(element) && !element.closest(WITHHELD)

/** A drawn dialog may leave the focus where it was, below itself. @param {AnyElement} element */
export const isBehindDialog = element => !isInFront(element) && isCovered(element)

/** For screen readers alone. @param {Element} element */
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
 * Whether scrolling leads there. Nobody scrolls what hides its overflow, such as a folded panel or a row of slides, and
 * nothing beyond the left and the upper edge.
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
  // Downwards, a page that is held while a dialog is open can be scrolled again.
  const [body, root] = [document.body, document.documentElement]
  const styles = [body, root].map(page => getComputedStyle(page))
  const isBeside = box.left >= innerWidth && styles.some(({ overflowX }) => hidesOverflow(overflowX))
  // Either may be what scrolls.
  const isBefore =
    box.right + root.scrollLeft + body.scrollLeft <= 0 && styles.every(({ direction }) => direction === 'ltr')
  return box.bottom + root.scrollTop + body.scrollTop > 0 && !isBefore && !isBeside
}

/** @param {string} overflow */
const hidesOverflow = overflow => ['hidden', 'clip'].includes(overflow)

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

/**
 * No dialog is open that holds the page back, or it lies in the topmost one or in a list that this has opened beside itself.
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
 * Consent bars and chat boxes call themselves modal too, but people go on beside them: neither they nor a backdrop take the
 * middle of the window.
 * @param {AnyElement} dialog @param {AnyElement} element
 */
function leavesFree(dialog, element) {
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2)
  if (dialog.matches(':modal') || dialog.contains(middle) || isOverlay(middle, element)) return false
  return !isCovered(element) || dialog.contains(elementAtMiddle(element))
}

/** Many stay in the page while they are closed, transparent or beside the window. Some have no size but that of their parts. @param {AnyElement} dialog */
const isOpen = dialog =>
  !dialog.closest(WITHHELD) &&
  !isTransparent(dialog) &&
  [dialog, ...all('*', dialog)].some(part => isVisible(part) && isInWindow(part))

/** By what isn't part of it, and not only beside the window. @param {AnyElement} element */
export function isCovered(element) {
  const on = elementAtMiddle(element)
  const own = [element, ...labelsOf(element)]
  return on !== null && !on.contains(element) && !own.some(part => part.contains(on))
}

/**
 * By something that stays where it is while the page scrolls, such as a consent banner over all of it. For who is about to
 * change the element: it scrolls there.
 * @param {AnyElement} element
 */
export function isBelowOverlay(element) {
  if (isInWindow(element) && !isCovered(element)) return false
  scrollToMiddle(element)
  return isCovered(element) && isOverlay(elementAtMiddle(element), element)
}

/** Whether it stays where it is while the page scrolls, and the element isn't part of it. @param {Element | null} part @param {AnyElement} element */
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

/** What is seen at the middle of that part of an element that lies in the window. @param {Element} element */
function elementAtMiddle(element) {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const [x, y] = [
    Math.max(left, 0) + Math.min(right, innerWidth),
    Math.max(top, 0) + Math.min(bottom, innerHeight),
  ]
  return isInWindow(element) ? document.elementFromPoint(x / 2, y / 2) : null
}
