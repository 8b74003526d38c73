/** What a field holds and whether it is valid. A secret stays in the page. */
import {
  attribute,
  clean,
  cut,
  isDisabled,
  isReadOnly,
  isRequired,
  isSensitive,
  shownText,
  tagOf,
  withRole,
} from '../page/elements.page.js'
import {
  checkedState,
  complaintOf,
  isEmptyField,
  isInputOf,
  isInvalid,
  isSecret,
} from '../page/formFields.page.js'
import { belongsTo, caretOf, contentOf, hasValue, withField } from './field.page.js'
import { isRegion } from './region.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

const HIDDEN_VALUE = { value: '', valueLength: null, redacted: true }

/** Works for any element, field or not. @param {FieldRule} rule */
export const readFocusedStatus = rule =>
  withField(rule, field => {
    const value = isSecret(field) ? HIDDEN_VALUE : previewOf(contentOf(field))
    return { isField: belongsTo(field, 'field'), ...value, ...locksOf(field), ...caretOf(field) }
  })

/** @param {FieldRule} rule */
export const readNamedStatus = rule =>
  withField(rule, field => {
    const words = belongsTo(field, 'checkable')
      ? ['unchecked', 'checked']
      : belongsTo(field, 'radio') && ['not selected', 'selected']
    const checked = checkedState(field)
    if (!words && isSecret(field)) return { ...HIDDEN_VALUE, ...locksOf(field) }
    const value = words ? { value: words[Number(checked)], checked } : previewOf(clean(fieldValue(field)))
    return { ...value, ...locksOf(field) }
  })

/** The focused field is tested here and not by its rule, so that each refusal names it. @param {FieldRule} rule */
export const readValue = rule =>
  withField(rule, field => {
    if (!belongsTo(field, 'value') || isDisabled(field)) return 'unsafe'
    if (isSecret(field)) return 'sensitive'
    const value = fieldValue(field)
    if (isSensitive(value)) return 'sensitive'
    return { value, valueLength: value.length, empty: value === '', readOnly: isReadOnly(field) }
  })

/** @param {FieldRule} rule */
export const readValidity = rule =>
  withField(rule, field => {
    const empty = isInputOf(field, 'password') ? null : isEmptyField(field)
    return {
      isField: belongsTo(field, rule.set ?? 'focusedValidation'),
      valid: !isInvalid(field, empty),
      required: isRequired(field),
      empty,
      ...complaintOf(field),
      ...locksOf(field),
    }
  })

/** A typed value keeps its white space. @param {AnyElement} field @returns {string} */
function fieldValue(field) {
  if (tagOf(field) === 'select') return contentOf(field) || clean(field.value)
  if (field.matches(withRole('slider', 'spinbutton')))
    return (
      clean(attribute(field, 'aria-valuetext') || attribute(field, 'aria-valuenow') || field.value) ||
      shownText(field)
    )
  return hasValue(field) && !isRegion(field) ? field.value : shownText(field)
}

/** @param {string} text */
function previewOf(text) {
  const redacted = isSensitive(text)
  return { value: redacted ? '' : cut(text, 240), valueLength: text.length, redacted }
}

/** @param {AnyElement} field */
const locksOf = field => ({ disabled: isDisabled(field), readOnly: isReadOnly(field) })
