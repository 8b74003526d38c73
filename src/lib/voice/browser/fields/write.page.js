/** Writes a field so that the page's own code learns of it. */

/** @import { AnyElement } from '../page/elements.page.js' */

export const NOT_TAKEN = 'field_value_not_accepted'

/** UI frameworks watch the element's own setter, and take what went through it for no news. @param {AnyElement} field @param {string} property @param {unknown} value */
export function assign(field, property, value) {
  if (!Reflect.set(Object.getPrototypeOf(field), property, value, field)) field[property] = value
}

/** False, with the old value back in place, when the field can't hold the text: words in a date, say. @param {AnyElement} field @param {string} text */
export function writeValue(field, text) {
  const before = field.value
  assign(field, 'value', text)
  if (holds(field, text)) return true
  assign(field, 'value', before)
  return false
}

/** Options may share a value, so the one that is meant is marked too. @param {AnyElement} list @param {AnyElement} option */
export function writeOption(list, option) {
  assign(list, 'value', option.value)
  option.selected = true
}

/** @param {AnyElement} field @param {Event} input */
export function announceChange(field, input = new Event('input', { bubbles: true })) {
  field.dispatchEvent(input)
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

/** A field drops what it can't hold, but these two are never empty and take another value. @param {AnyElement} field @param {string} text */
function holds(field, text) {
  if (field.type === 'range') return text !== '' && field.valueAsNumber === Number(text)
  if (field.type === 'color') return field.value === text.toLowerCase()
  return field.value !== '' || text === ''
}
