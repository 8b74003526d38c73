/**
 * Looks whether the page has taken what was done to it. Frameworks and editors draw a change, or take it back, only when the
 * script has ended. So the look waits in the page until the action's second script asks for it.
 */
import { normalized, tagOf } from '../page/elements.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

export const NOT_TAKEN = 'field_value_not_accepted'

const WAITING = Symbol.for('the look after a spoken action')
let isWaiting = false

/** @param {AnyElement} field @param {(now: AnyElement) => boolean} isDone @param {() => void} [undo] */
export function lookLater(field, isDone, undo) {
  isWaiting = true
  Reflect.set(window, WAITING, () => {
    const now = field.isConnected ? field : drawnAnew(field)
    if (!now || isDone(now)) return {}
    undo?.()
    return { ok: false, error: NOT_TAKEN }
  })
}

/** The field with which the page has replaced this one, if its id or name tells. @param {AnyElement} field */
function drawnAnew(field) {
  const namesakes = field.name ? [...document.getElementsByName(field.name)] : []
  const found = document.getElementById(field.id) ?? (namesakes.length === 1 ? namesakes[0] : null)
  return found && tagOf(found) === tagOf(field) ? /** @type {AnyElement} */ (found) : null
}

export const isLookDue = () => isWaiting

/** Corrects the first script's answer. Empty after a page has just been opened. */
export function lookAgain() {
  const look = Reflect.get(window, WAITING)
  Reflect.deleteProperty(window, WAITING)
  return look?.() ?? {}
}

/** What must be left of a text when the page writes it in its own way, as in "(555) 12-34". @param {unknown} text */
export const essence = text => normalized(text).replace(/[^\p{L}\p{N}]/gu, '')
