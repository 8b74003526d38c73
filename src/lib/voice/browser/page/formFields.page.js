/** The fields of a form: which there are, what they hold, and whether that will do. */
import {
  attribute,
  clean,
  cut,
  hasAria,
  isRequired,
  isSensitive,
  shownText,
  tagOf,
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

/** Null for a field that can't be checked. @param {AnyElement} field @returns {boolean | null} */
export function checkedState(field) {
  if (isInputOf(field, 'checkbox', 'radio')) return field.checked
  return ['checkbox', 'switch'].includes(attribute(field, 'role').toLowerCase())
    ? hasAria(field, 'checked')
    : null
}

/** The text inside a `textarea` is only what it began with, and that inside a `select` is its options. @param {AnyElement} field */
export const heldText = field =>
  clean(field.value) || (['textarea', 'select'].includes(tagOf(field)) ? '' : shownText(field))

/** @param {AnyElement} field */
export const isEmptyField = field => !(checkedState(field) ?? heldText(field))

/** The field's own check fires its `invalid` event. @param {AnyElement} field @param {boolean | null} empty */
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
  const isWithheld = isInputOf(field, 'password') || isSensitive(heldText(field))
  return {
    flags: VALIDITY_FLAGS.filter(flag => field.validity?.[flag]),
    redacted: isWithheld,
    message: isWithheld ? '' : cut(clean(field.validationMessage), 200),
  }
}
