/**
 * Looks whether the page has taken what was done to it. Frameworks and editors draw a change, or take it back, only when the
 * script has ended. So the look waits in the page until the action's second script asks for it.
 */
import { normalized } from '../page/elements.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */

export const NOT_TAKEN = 'field_value_not_accepted'

const WAITING = Symbol.for('the look after a spoken action')
let isWaiting = false

/** What the page has drawn anew meanwhile can't be looked at. @param {AnyElement} field @param {() => boolean} isDone @param {() => void} [undo] */
export function lookLater(field, isDone, undo) {
  isWaiting = true
  Reflect.set(window, WAITING, () => {
    if (!field.isConnected || isDone()) return {}
    undo?.()
    return { ok: false, error: NOT_TAKEN }
  })
}

export const isLookDue = () => isWaiting

/** Corrects the first script's answer. Nothing waits on a page that has just been opened. */
export function lookAgain() {
  const look = Reflect.get(window, WAITING)
  Reflect.deleteProperty(window, WAITING)
  return look?.() ?? {}
}

/** What must be left of a text when the page writes it in its own way, as in "(555) 12-34". @param {unknown} text */
export const essence = text => normalized(text).replace(/[^\p{L}\p{N}]/gu, '')
