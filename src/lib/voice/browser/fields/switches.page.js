/** Checkboxes, switches, radio buttons, and fields that step up and down. */
import { withoutSending } from '../page/controls.page.js'
import { attribute, clean, cut, tagOf } from '../page/elements.page.js'
import { checkedState, isTickBox } from '../page/formFields.page.js'
import { hasValue, withField } from './field.page.js'
import { lookLater } from './look.page.js'
import { announceChange, assign, writeValue } from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule @param {boolean | null} checked Null toggles. */
export const setChecked = (rule, checked) =>
  withField(rule, field => switchTo(field, checked ?? !checkedState(field)))

/** @param {FieldRule} rule */
export const selectRadio = rule =>
  withField(rule, field => {
    if (checkedState(field)) announceChange(field)
    return switchTo(field, true)
  })

/**
 * A widget that obeys the arrow keys takes one step at a time, and draws it only after this script has ended: `isMoving`
 * asks to be called again, in the end with 0 steps, for the new value.
 * @param {FieldRule} rule @param {number} steps Below 0 to go down.
 */
export const stepField = (rule, steps) =>
  withField(rule, field => {
    const isWidget = tagOf(field) !== 'input'
    const heldIn = (/** @type {AnyElement} */ now) => cut(clean(isWidget ? widgetValue(now) : now.value), 240)
    const before = heldIn(field)
    if (isWidget && (steps === 0 || pressArrow(field, steps)))
      return { before, value: heldIn(field), isMoving: steps !== 0 }
    const value = isWidget ? stepWidget(field, steps) : stepInput(field, steps)
    if (value === null) return 'failed'
    const isStepped = heldIn(field) !== before
    announceChange(field)
    if (isStepped) lookLater(field, now => heldIn(now) !== before)
    return { before, value: cut(clean(value), 240) }
  })

/**
 * Clicks, as UI frameworks notice nothing else, and whether one is there can't be seen from here. Only the page knows
 * the state that results.
 * @param {AnyElement} field @param {boolean} wanted
 */
function switchTo(field, wanted) {
  const changed = checkedState(field) !== wanted
  if (changed) {
    if (isTickBox(field)) field.click()
    else {
      withoutSending(field, () => field.click?.())
      announceChange(field)
    }
    lookLater(field, now => checkedState(now) === wanted)
  }
  return { checked: wanted, changed }
}

/** The new value, or null when it can't be stepped. @param {AnyElement} input @param {number} steps */
function stepInput(input, steps) {
  // An empty date would be stepped from 1970.
  if (input.value === '' && !['number', 'range'].includes(input.type)) return null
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

/** Whether the widget obeys: it then keeps the page from scrolling. @param {AnyElement} widget @param {number} steps */
function pressArrow(widget, steps) {
  const [key, keyCode] = steps < 0 ? ['ArrowDown', 40] : ['ArrowUp', 38]
  const init = { key, code: key, keyCode, bubbles: true, cancelable: true, composed: true }
  const isObeyed = !widget.dispatchEvent(new KeyboardEvent('keydown', init))
  widget.dispatchEvent(new KeyboardEvent('keyup', init))
  return isObeyed
}

/** @param {AnyElement} widget */
const widgetValue = widget =>
  attribute(widget, 'aria-valuenow') || (hasValue(widget) ? widget.value : widget.textContent)

/** The new value, or null when it can't be stepped. @param {AnyElement} widget @param {number} steps */
function stepWidget(widget, steps) {
  const limit = (/** @type {string} */ name) =>
    attribute(widget, `aria-value${name}`) || attribute(widget, name)
  const next = stepped(widgetValue(widget), steps, {
    step: limit('step'),
    min: limit('min'),
    max: limit('max'),
  })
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
