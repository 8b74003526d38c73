/** Fills the field whose label fits a spoken name best. */
import {
  all,
  bestNamed,
  isDisabled,
  isReadOnly,
  normalized,
  SHORT_FIELD_LABEL,
  tagAndRole,
  typeOf,
} from '../../browser/page/elements.page.js'
import { isInputOf, VALUE_FIELDS } from '../../browser/page/formFields.page.js'
import { FIELD_LIST } from '../../browser/wordLists'

const NO_TEXT = ['button', 'submit', 'reset', 'checkbox', 'radio', 'file', 'hidden', 'password']

/** @param {string} query @param {string} text */
export function pasteIntoField(query, text) {
  const fields = all(VALUE_FIELDS).filter(field => !isInputOf(field, ...NO_TEXT))
  const best = bestNamed(
    fields,
    query,
    SHORT_FIELD_LABEL,
    (field, label) => !FIELD_LIST.test(label) && !isDisabled(field) && !isReadOnly(field),
  )
  if (!best) return { ok: false, error: 'no_safe_named_clipboard_field', query }

  const { element: field, label, index, score } = best
  const facts = { query, label, ...tagAndRole(field), type: typeOf(field) }
  const error = fill(field, text)
  if (error) return { ok: false, error, ...facts }
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }))
  const { selectionStart = null, selectionEnd = null } = field
  return { ok: true, ...facts, index, score, valueLength: text.length, selectionStart, selectionEnd }
}

/** Answers why it couldn't. @param {any} field @param {string} text */
function fill(field, text) {
  if (field.tagName === 'SELECT') {
    const option = optionFor([...field.options], text.toLowerCase())
    if (!option || option.disabled) return 'clipboard_select_option_not_found'
    field.value = option.value
  } else if (field.isContentEditable || field.getAttribute('contenteditable') === 'true')
    field.textContent = text
  else if ('value' in field) {
    field.value = text
    try {
      field.setSelectionRange(text.length, text.length)
    } catch {
      // Numbers, dates and e-mail addresses have no caret to place.
    }
  } else return 'field_not_editable'
  return ''
}

/** @param {HTMLOptionElement[]} options @param {string} wanted */
const optionFor = (options, wanted) =>
  options.find(({ text }) => normalized(text) === wanted) ??
  options.find(({ value }) => normalized(value) === wanted) ??
  options.find(({ text }) => normalized(text).includes(wanted))
