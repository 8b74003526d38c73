/** Form fields: which exist, what they hold, and whether that is valid. */
import {
  attribute,
  clean,
  cut,
  hasAria,
  inWords,
  isRequired,
  isSensitive,
  labelOf,
  SHORT_FIELD_LABEL,
  shownText,
  tagOf,
  typeOf,
  withRole,
} from './elements.page.js'

/** @import { AnyElement } from './elements.page.js' */

export const VALUE_FIELDS = `input, textarea, select, [contenteditable="true"], ${withRole('textbox', 'combobox', 'searchbox', 'spinbutton')}`
export const FORM_FIELDS = `${VALUE_FIELDS}, ${withRole('checkbox', 'switch')}`
const VALIDITY_FLAGS = [
  'valueMissing',
  'typeMismatch',
  'patternMismatch',
  'tooShort',
  'tooLong',
  'rangeUnderflow',
  'rangeOverflow',
  'stepMismatch',
  'badInput',
  'customError',
]

/** @param {AnyElement} field @param {string[]} types */
export const isInputOf = (field, ...types) => tagOf(field) === 'input' && types.includes(field.type)

/** @param {AnyElement} field */
export const isTickBox = field => isInputOf(field, 'checkbox', 'radio')

/** Null for a field that can't be checked; "mixed" counts as not. @param {AnyElement} field @returns {boolean | null} */
export function checkedState(field) {
  if (isTickBox(field)) return field.checked
  return ['checkbox', 'switch', 'radio'].includes(attribute(field, 'role').toLowerCase())
    ? hasAria(field, 'checked')
    : null
}

/** One checked radio button is enough for its whole group. @param {AnyElement} radio */
function isGroupAnswered(radio) {
  const namesakes = /** @type {AnyElement[]} */ ([...document.getElementsByName(radio.name)])
  return namesakes.some(other => isInputOf(other, 'radio') && other.checked && other.form === radio.form)
}

const SECRET_KINDS = /\b(current-password|new-password|one-time-code|cc-number|cc-csc)\b/i

/** Shown as dots, or marked as a secret for browsers: a button may have made the dots readable. @param {AnyElement} field */
export const isMasked = field =>
  typeOf(field) === 'password' ||
  SECRET_KINDS.test(attribute(field, 'autocomplete')) ||
  !['none', ''].includes(getComputedStyle(field).getPropertyValue('-webkit-text-security'))

/** In speech "pin" is no secret: people pin notes. */
const SECRET_NUMBER = /\b(?:pin|cvv2?|cvc2?|security code)\b/i

/** Masked, or called a secret in any language, even if only in the page's code. @param {AnyElement} field */
export function isSecret(field) {
  const label = labelOf(field, SHORT_FIELD_LABEL)
  const names = `${label} ${inWords(label)}`
  return isMasked(field) || isSensitive(names) || SECRET_NUMBER.test(names) || isCardNumber(field.value)
}

/** By its length and check digit, whatever the field is called. @param {unknown} value */
function isCardNumber(value) {
  const digits = String(value ?? '').replace(/[ -]/g, '')
  if (!/^\d{14,19}$/.test(digits)) return false
  const sum = [...digits].reverse().reduce((sum, digit, index) => {
    const worth = Number(digit) * (1 + (index % 2))
    return sum + (worth > 9 ? worth - 9 : worth)
  }, 0)
  return sum % 10 === 0
}

/**
 * The text inside a `textarea` is its first value, and inside a `select` its options. The `value` of a list item is its
 * number.
 * @param {AnyElement} field
 */
export const heldText = field =>
  (typeof field.value === 'string' && clean(field.value)) ||
  (['textarea', 'select'].includes(tagOf(field)) ? '' : shownText(field))

/** @param {AnyElement} field */
export const isEmptyField = field =>
  !(checkedState(field) ?? heldText(field)) && !(isInputOf(field, 'radio') && isGroupAnswered(field))

/** `checkValidity` fires an `invalid` event in the page. @param {AnyElement} field @param {boolean | null} empty */
export function isInvalid(field, empty) {
  const isMissing = isRequired(field) && empty === true
  try {
    return field.checkValidity?.() === false || isMissing
  } catch {
    return isMissing
  }
}

/** The browser's message may quote what was typed, or tell how long it is. @param {AnyElement} field */
export function complaintOf(field) {
  const redacted = isMasked(field)
  const isWithheld = redacted || isSensitive(heldText(field))
  return {
    flags: VALIDITY_FLAGS.filter(flag => field.validity?.[flag]),
    redacted,
    message: isWithheld ? '' : cut(clean(field.validationMessage), 200),
  }
}
