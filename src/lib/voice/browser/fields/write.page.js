/** Writes a field so that the page's own code learns of it. */
import { clean, normalized } from '../page/elements.page.js'
import { rankOf } from '../page/lookup.page.js'
import { essence, lookLater } from './look.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

const LIMITED = ['text', 'search', 'tel', 'url', 'email', 'textarea']

/** UI frameworks watch the element's own setter, and take what went through it for no news. @param {AnyElement} field @param {string} property @param {unknown} value */
export function assign(field, property, value) {
  if (!Reflect.set(Object.getPrototypeOf(field), property, value, field)) field[property] = value
}

/** False, with the old value back in place, when the field can't hold the text: words in a date, say. @param {AnyElement} field @param {string} text */
export function writeValue(field, text) {
  const before = field.value
  if (!hasRoomFor(field, text.length)) return false
  assign(field, 'value', text)
  if (holds(field, text)) return true
  assign(field, 'value', before)
  return false
}

/** The browser applies `maxLength` only to typing. @param {AnyElement} field @param {number} length */
export const hasRoomFor = (field, length) =>
  !(field.maxLength >= 0 && length > field.maxLength && LIMITED.includes(field.type))

/** Options may share a value, so the one that is meant is marked too. @param {AnyElement} list @param {AnyElement} option */
export function writeOption(list, option) {
  assign(list, 'value', option.value)
  option.selected = true
}

/**
 * The option with this name, else one that contains it as whole words: "US" is no part of "Austria", and "L" none of
 * "XL".
 * @template Option @param {Option[]} options @param {string} text @param {(option: Option) => string[]} namesOf
 * Normalized.
 */
export function bestOption(options, text, namesOf) {
  const wanted = normalized(text)
  /** @type {((name: string) => boolean)[]} */
  const tests = [
    name => name === wanted,
    name => withoutZeros(name) === withoutZeros(wanted),
    name => [1, 2].includes(rankOf(name, wanted)),
    name => rankOf(name, wanted) >= 0,
    name => withoutAccents(name) === withoutAccents(wanted),
  ]
  for (const test of tests) {
    const option = options.find(option => namesOf(option).some(test))
    if (option) return option
  }
  return undefined
}

/** An option's value, by which people may call it: "US". Where it is only a number, they read another one: "3 guests". @param {string} value */
export const codeOf = value => (/^\d+$/.test(clean(value)) ? '' : normalized(value))

/** "9:00" is "09:00". @param {string} text */
const withoutZeros = text => text.replace(/^0+(?=\d)/, '')

/** A transcript may have "Zurich" for "Zürich". @param {string} text */
const withoutAccents = text => text.normalize('NFD').replace(/[\u0300-\u036f]/g, '')

/** @param {AnyElement} field @param {Event} input */
export function announceChange(field, input = new Event('input', { bubbles: true })) {
  field.dispatchEvent(input)
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

/**
 * Also checks later whether the page kept the value.
 * @param {AnyElement} field @param {string} before @param {Event} [input]
 */
export function announceAndLook(field, before, input) {
  const written = field.value
  announceChange(field, input)
  lookAtValue(field, before, written)
}

/**
 * Restores the old value if the page refuses the new one.
 * @param {AnyElement} field @param {string} before @param {string} written
 */
export function lookAtValue(field, before, written) {
  const isKept = (/** @type {AnyElement} */ { value }) =>
    value === written || (value !== before && saysTheSame(value, written))
  lookLater(field, isKept, () => {
    if (field.value === before) return
    assign(field, 'value', before)
    announceChange(field)
  })
}

/** The page may reformat a text, but an amount must stay equal: "1250" is not "12.50". @param {string} shown @param {string} written */
function saysTheSame(shown, written) {
  const [amount, wanted] = [amountIn(shown), amountIn(written)]
  return amount !== null && wanted !== null ? amount === wanted : essence(shown).includes(essence(written))
}

const AMOUNT = /^[^\d-]*(-?)(?:(\d{1,3}(?:[.,'\s]\d{3})+)|(0|[1-9]\d*))(?:[.,](\d{1,2}))?\D*$/

/** Null for what is no amount, such as a date or a number that begins with 0. @param {string} text */
function amountIn(text) {
  const [, sign, grouped, plain, cents = ''] = AMOUNT.exec(text) ?? []
  const whole = (grouped ?? plain)?.replace(/\D/g, '')
  return whole === undefined ? null : Number(`${sign}${whole}.${cents}`)
}

/**
 * A field goes empty for a text that it can't hold, but these two types take another value.
 * @param {AnyElement} field @param {string} text
 */
function holds(field, text) {
  if (field.type === 'range') return text !== '' && field.valueAsNumber === Number(text)
  if (field.type === 'color') return field.value === text.toLowerCase()
  return field.value !== '' || text === ''
}
