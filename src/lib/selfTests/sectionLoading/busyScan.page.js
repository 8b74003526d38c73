/** Finds the elements that tell a person to wait. */
import { isPainted, textOf } from '../frame/screen.page.js'
import { all, oneLine } from '../frame/steps.page.js'

const MOST_ROWS = 8

export const busyIndicators = () =>
  all('body *')
    .filter(element => busyReason(element) && isOnShow(element) && !isLoadingControl(element))
    .slice(0, MOST_ROWS)
    .map(element => ({
      reason: busyReason(element),
      tag: element.tagName.toLowerCase(),
      text: textOf(element).slice(0, 90),
      className: classOf(element).slice(0, 120),
    }))

/** In a closed disclosure, only the summary is visible. @param {Element | null | undefined} element */
export function isOnShow(element) {
  if (!element || !isPainted(element)) return false
  const closed = element.closest('details:not([open])')
  return !closed || Boolean(closed.querySelector(':scope > summary')?.contains(element))
}

/** @param {HTMLElement} element */
function busyReason(element) {
  if (element.matches('progress, [role="progressbar"]')) return 'progress'
  if (element.matches('[aria-busy="true"]')) return 'aria-busy'
  return /\banimate-spin\b/.test(classOf(element)) ? 'spinner' : undefined
}

/** A button or pill that names what it waits for doesn't block anything else. @param {HTMLElement} element */
function isLoadingControl(element) {
  const text = oneLine(element.innerText || element.textContent)
  if (text.length > 90 || !/^(loading|checking|refreshing|opening)\b/i.test(text)) return false
  return element.closest('button') || /theme-panel-soft|theme-control|rounded-full/.test(classOf(element))
}

/** An SVG element's `className` is no text. @param {HTMLElement} element */
const classOf = ({ className }) => (typeof className === 'string' ? className : '')
