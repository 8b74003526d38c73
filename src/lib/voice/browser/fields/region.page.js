/** Editable regions: parts of a page that are written in without being a form field. */
import { attribute } from '../page/elements.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @typedef {{ inputType: string, data?: string }} Edit As its `input` event tells it. */

/** A form control keeps its own value, also where it lies inside a region. @param {AnyElement} field */
export const isRegion = field =>
  !field.matches('input, textarea, select') &&
  (field.isContentEditable || attribute(field, 'contenteditable') === 'true')

/** Null unless both ends lie inside. @param {AnyElement} region */
export function selectedRangeIn(region) {
  const selection = getSelection()
  const isInside =
    selection?.rangeCount && region.contains(selection.anchorNode) && region.contains(selection.focusNode)
  return isInside ? selection.getRangeAt(0) : null
}

/** All of it, or collapsed to one edge. @param {AnyElement} region @param {'start' | 'end'} [edge] */
export function rangeOver(region, edge) {
  const range = document.createRange()
  range.selectNodeContents(region)
  if (edge) range.collapse(edge === 'start')
  return range
}

/** @param {Range} range */
export function selectRange(range) {
  getSelection()?.removeAllRanges()
  getSelection()?.addRange(range)
}

/**
 * As if typed there, with all that the browser would send: an editor that keeps its own copy of the text takes nothing
 * else, and the person can undo it.
 * @param {AnyElement} region @param {Range} range @param {Edit} edit Without data, it deletes.
 */
export function typeOver(region, range, { data, inputType }) {
  region.focus()
  selectRange(range)
  const told = data ? { inputType: 'insertText', data } : { inputType }
  const init = { ...told, targetRanges: [new StaticRange(range)] }
  const event = new InputEvent('beforeinput', { ...init, bubbles: true, cancelable: true, composed: true })
  const deletion = inputType === 'deleteContentForward' ? 'forwardDelete' : 'delete'
  // An editor that cancels it has done the work itself.
  if (region.dispatchEvent(event)) document.execCommand(data ? 'insertText' : deletion, false, data)
  region.dispatchEvent(new Event('change', { bubbles: true }))
}
