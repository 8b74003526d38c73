/** Inserts, deletes and replaces a stretch of a field's text and leaves the rest as it is. */
import { hasValue, withField } from './field.page.js'
import { NOT_TAKEN } from './look.page.js'
import { isRegion, rangeOver, selectedRangeIn, typeOver } from './region.page.js'
import { hasCaret, lengthOf, selectedIn } from './selection.page.js'
import { isForward, regionText, stretchAtCaret, stretchAtEdge, stretchToDelete } from './stretches.page.js'
import { announceAndLook, assign, hasRoomFor } from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */
/** @import { Edit } from './region.page.js' */
/** @import { Stretch } from './stretches.page.js' */

/** @param {FieldRule} rule @param {string} text @param {'cursor' | 'start' | 'end'} position */
export const insertText = (rule, text, position) =>
  withField(rule, field => {
    const edit = { data: text, inputType: 'insertText' }
    if (isRegion(field)) {
      const selected = position === 'cursor' && selectedRangeIn(field)
      return editRegion(field, selected || rangeOver(field, position === 'start' ? 'start' : 'end'), edit)
    }
    if (!isEditableInPart(field)) return 'unsupported'
    const edge = position === 'start' ? 0 : lengthOf(field)
    return editValue(field, position === 'cursor' ? selectedStretch(field) : [edge, edge], edit)
  })

/** Deletes the selection if there is one, else the `target`. @param {FieldRule} rule @param {string} target */
export const deleteAtCaret = (rule, target) =>
  withField(rule, field => {
    const edit = editOf('', target)
    if (isRegion(field)) {
      if (!selectedRangeIn(field)) return 'unsupported'
      const selection = /** @type {Selection} */ (getSelection())
      if (target !== 'selection' && selection.isCollapsed)
        selection.modify?.('extend', isForward(target) ? 'forward' : 'backward', target.split('_')[1])
      return editSelection(field, edit)
    }
    if (!hasValue(field)) return 'unsupported'
    let [start, end] = selectedStretch(field)
    if (target !== 'selection' && start === end) [start, end] = stretchAtCaret(field.value, target, start)
    if (start === end) return 'empty'
    return isEditableInPart(field) ? editValue(field, [start, end], edit) : 'unsupported'
  })

/** An empty `text` deletes. @param {FieldRule} rule @param {string} text */
export const replaceSelection = (rule, text) =>
  withField(rule, field => {
    const isWithoutCaret = hasValue(field) && !hasCaret(field)
    return isWithoutCaret && !rule.query ? 'empty' : editSelection(field, editOf(text))
  })

/** The first or last character or word. An empty `text` deletes. @param {FieldRule} rule @param {string} text @param {string} target */
export const replaceAtEdge = (rule, text, target) =>
  withField(rule, field => {
    const region = isRegion(field) ? regionText(field) : null
    if (!region && !hasValue(field)) return 'unsupported'
    const [start, end] = (text ? stretchAtEdge : stretchToDelete)(region?.text ?? field.value, target)
    if (start === end) return 'empty'
    const edit = editOf(text, target)
    if (!region) return isEditableInPart(field) ? editValue(field, [start, end], edit) : 'unsupported'
    return editRegion(field, region.rangeOf([start, end]), edit, end - start)
  })

/** @param {string} text @returns {Edit} */
const editOf = (text, target = 'selection') =>
  text
    ? { inputType: 'insertReplacementText', data: text }
    : { inputType: isForward(target) ? 'deleteContentForward' : 'deleteContentBackward' }

/** A page's own kind of field needs no caret: its value is written whole. @param {AnyElement} field */
const isEditableInPart = field => hasCaret(field) || (hasValue(field) && !field.setRangeText)

/** At the end if the field has no caret. @param {AnyElement} field @returns {Stretch} */
function selectedStretch(field) {
  const start = field.selectionStart ?? lengthOf(field)
  return [start, field.selectionEnd ?? start]
}

/** @param {AnyElement} field @param {Edit} edit */
function editSelection(field, edit) {
  const selected = selectedIn(field)
  if (typeof selected === 'string') return selected
  const range = isRegion(field) && selectedRangeIn(field)
  return range
    ? editRegion(field, range, edit, selected.text.length)
    : editValue(field, selectedStretch(field), edit)
}

/** @param {AnyElement} field @param {Stretch} stretch @param {Edit} edit */
function editValue(field, [start, end], edit) {
  const { data = '' } = edit
  const [before, caret] = [field.value, start + data.length]
  if (data && !hasRoomFor(field, caret + before.length - end)) return NOT_TAKEN
  field.focus()
  if (field.setRangeText) field.setRangeText(data, start, end, 'end')
  else {
    assign(field, 'value', field.value.slice(0, start) + data + field.value.slice(end))
    field.setSelectionRange?.(caret, caret)
  }
  announceAndLook(field, before, new InputEvent('input', { ...edit, bubbles: true }))
  return {
    replacedLength: end - start,
    valueLength: lengthOf(field),
    cursorPosition: field.selectionStart ?? caret,
  }
}

/** @param {AnyElement} region @param {Range} range @param {Edit} edit */
function editRegion(region, range, edit, replacedLength = 0) {
  typeOver(region, range, edit)
  return { replacedLength, valueLength: lengthOf(region) }
}
