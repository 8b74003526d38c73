/** The selection and the caret: the field's own, or the document's in an editable region. */
import { cut, isReadOnly, isSensitive, shownText } from '../page/elements.page.js'
import { isSecret } from '../page/formFields.page.js'
import { caretOf, hasValue, withField } from './field.page.js'
import { isRegion, rangeOver, selectedRangeIn, selectRange } from './region.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule @param {boolean} isWhole Whether more than its beginning is wanted. */
export const readSelection = (rule, isWhole) =>
  withField(rule, field => {
    const selected = selectedIn(field)
    if (typeof selected === 'string') return selected
    const { text } = selected
    if (isSensitive(text) || isSecret(field)) return 'sensitive'
    return {
      selectedText: isWhole ? text : undefined,
      selectedPreview: cut(text, 240),
      selectionLength: text.length,
      ...caretOf(field),
      valueLength: lengthOf(field),
      readOnly: isReadOnly(field),
    }
  })

/** "start" is all before the caret, "end" all after it. @param {FieldRule} rule @param {'all' | 'start' | 'end'} target */
export const selectText = (rule, target) =>
  withField(rule, field => {
    if (isRegion(field) ? target !== 'all' : !hasCaret(field)) return 'unsupported'
    field.focus()
    const valueLength = lengthOf(field)
    const selectionStart = target === 'end' ? field.selectionEnd : 0
    const selectionEnd = target === 'start' ? field.selectionStart : valueLength
    if (isRegion(field)) selectRange(rangeOver(field))
    else field.setSelectionRange(selectionStart, selectionEnd)
    return { selectionStart, selectionEnd, valueLength }
  })

/** @param {FieldRule} rule @param {'start' | 'end'} target */
export const moveCaret = (rule, target) =>
  withField(rule, field => {
    if (!isRegion(field) && !hasCaret(field)) return 'unsupported'
    field.focus()
    const valueLength = lengthOf(field)
    const cursorPosition = target === 'start' ? 0 : valueLength
    if (isRegion(field)) selectRange(rangeOver(field, target))
    else field.setSelectionRange(cursorPosition, cursorPosition)
    return { cursorPosition, valueLength }
  })

/** E-mail addresses, numbers and dates have none, and throw when one is placed. @param {AnyElement} field */
export const hasCaret = field => hasValue(field) && typeof field.selectionStart === 'number'

/** @param {AnyElement} field @returns {number} */
export const lengthOf = field => (isRegion(field) ? shownText(field) : field.value).length

/** The selected text, or why there is none. @param {AnyElement} field @returns {{ text: string } | 'empty' | 'unsupported'} */
export function selectedIn(field) {
  if (!isRegion(field) && !hasCaret(field)) return 'unsupported'
  const text = isRegion(field)
    ? String(getSelection() ?? '')
    : field.value.slice(field.selectionStart, field.selectionEnd)
  if (text === '') return 'empty'
  return isRegion(field) && !selectedRangeIn(field) ? 'unsupported' : { text }
}
