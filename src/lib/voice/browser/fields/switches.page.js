/** Checkboxes, switches, radio buttons, and fields that step up and down. */
import { all, attribute, clean, cut, tagOf, withRole } from '../page/elements.page.js'
import { hasValue, isTickBox, isTicked, withField } from './field.page.js'
import { announceChange, assign, writeValue } from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule @param {boolean | null} checked Null toggles. */
export const setChecked = (rule, checked) =>
  withField(rule, field => {
    const before = isTicked(field)
    const wanted = checked ?? !before
    if (wanted === before) return stateAfter(field, before)
    if (isTickBox(field)) tickInput(field, wanted)
    else {
      field.click?.()
      if (isTicked(field) !== wanted) field.setAttribute('aria-checked', String(wanted))
      announceChange(field)
    }
    return stateAfter(field, before)
  })

/** @param {FieldRule} rule */
export const selectRadio = rule =>
  withField(rule, field => {
    const before = isTicked(field)
    if (isTickBox(field)) tickInput(field, true)
    else {
      const group = field.closest(withRole('radiogroup'))
      for (const radio of group ? all(withRole('radio'), group) : [field])
        radio.setAttribute('aria-checked', String(radio === field))
      announceChange(field)
    }
    return stateAfter(field, before)
  })

/** @param {FieldRule} rule @param {number} steps Below 0 to go down. */
export const stepField = (rule, steps) =>
  withField(rule, field => {
    const value = tagOf(field) === 'input' ? stepInput(field, steps) : stepWidget(field, steps)
    if (value === null) return 'failed'
    announceChange(field)
    return { value: cut(clean(value), 240) }
  })

/** @param {AnyElement} field @param {boolean} before */
const stateAfter = (field, before) => ({ checked: isTicked(field), changed: isTicked(field) !== before })

/**
 * Without a click, whose handlers may do anything. But a UI framework that has put its own setter on the input hears of
 * nothing else, and would draw the old state again.
 * @param {AnyElement} input @param {boolean} wanted
 */
function tickInput(input, wanted) {
  if (Object.hasOwn(input, 'checked') && input.checked !== wanted) return input.click()
  assign(input, 'checked', wanted)
  announceChange(input)
}

/** The new value, or null when it can't be stepped. @param {AnyElement} input @param {number} steps */
function stepInput(input, steps) {
  try {
    if (steps < 0) input.stepDown(-steps)
    else input.stepUp(steps)
  } catch {
    // The browser steps neither a text nor a field whose step is "any".
    const next = stepped(input.value, steps, input)
    if (next === null || !writeValue(input, next)) return null
  }
  return input.value
}

/** The new value, or null when it can't be stepped. @param {AnyElement} widget @param {number} steps */
function stepWidget(widget, steps) {
  const current = attribute(widget, 'aria-valuenow') || (hasValue(widget) ? widget.value : widget.textContent)
  const limit = (/** @type {string} */ name) =>
    attribute(widget, `aria-value${name}`) || attribute(widget, name)
  const next = stepped(current, steps, { step: limit('step'), min: limit('min'), max: limit('max') })
  if (next === null) return null
  widget.setAttribute('aria-valuenow', next)
  if (hasValue(widget)) assign(widget, 'value', next)
  else if (widget.children.length === 0) widget.textContent = next
  return next
}

/** Null when the value is no number; an empty one is 0. @param {string} value @param {number} steps @param {Record<string, string>} limits */
function stepped(value, steps, { step, min, max }) {
  if (!Number.isFinite(Number(value))) return null
  const bound = (/** @type {unknown} */ text) =>
    clean(text) && Number.isFinite(Number(text)) ? Number(text) : null
  const next = Number(value) + steps * (Number(step) > 0 ? Number(step) : 1)
  const bounded = Math.min(Math.max(next, bound(min) ?? -Infinity), bound(max) ?? Infinity)
  return String(Number(bounded.toFixed(6)))
}
