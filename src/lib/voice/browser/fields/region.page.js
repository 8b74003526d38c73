/** Editable regions: parts of a page that are written in without being a form field. */
import { all, attribute } from '../page/elements.page.js'
import { essence, lookLater } from './look.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @typedef {{ inputType: string, data?: string }} Edit As its `input` event tells it. */

/** What is moved and deleted only as a whole: a picture, a mention, a card. */
export const PIECES =
  'img, svg, video, canvas, iframe, object, input, textarea, select, button, [contenteditable="false"]'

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

/** The whole region, or only one edge of it. @param {AnyElement} region @param {'start' | 'end'} [edge] */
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
 * Types with all events that the browser would send: an editor that keeps its own copy of the text takes nothing else,
 * and the person can undo it.
 * @param {AnyElement} region @param {Range} range @param {Edit} edit Without data, it deletes.
 */
export function typeOver(region, range, { data, inputType }) {
  region.focus()
  selectRange(range)
  const change = data ? { inputType: 'insertText', data } : { inputType }
  const init = { ...change, bubbles: true, composed: true }
  const asked = { ...init, cancelable: true, targetRanges: [new StaticRange(range)] }
  const isDone = changeOf(region, range, data)
  const place = range.cloneRange()
  // An editor that cancels this event does the work itself.
  if (region.dispatchEvent(new InputEvent('beforeinput', asked))) {
    const deletion = inputType === 'deleteContentForward' ? 'forwardDelete' : 'delete'
    document.execCommand(data ? 'insertText' : deletion, false, data)
    // Beside pictures and locked pieces the browser may drop the words, and reports success.
    if (!isDone(region)) {
      place.deleteContents()
      if (data) place.insertNode(document.createTextNode(data))
      place.collapse()
      selectRange(place)
      region.dispatchEvent(new InputEvent('input', init))
    }
  }
  region.dispatchEvent(new Event('change', { bubbles: true }))
  lookLater(region, isDone)
}

/** What tells later whether the region shows the edit. @param {AnyElement} region @param {Range} range */
function changeOf(region, range, data = '') {
  const shownIn = (/** @type {AnyElement} */ now) => `${now.innerText}${all(PIECES, now).length}`
  const [before, old, wanted] = [shownIn(region), essence(region.innerText), essence(data)]
  const isWhole = essence(range) === old
  return (/** @type {AnyElement} */ now) => {
    const text = essence(now.innerText)
    if (isWhole && text === wanted) return true
    return shownIn(now) !== before && text.includes(wanted) && !(isWhole && old && text.includes(old))
  }
}
