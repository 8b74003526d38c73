/** Buttons and links, and which of them a spoken word may touch. */
import { attribute, OWN_TEXT, tagAndRole, tagOf, typeOf } from './elements.page.js'

/** @import { AnyElement } from './elements.page.js' */

export const PAGE_CONTROLS =
  'button, input[type="button" i], a[href], summary, [role="button"], [role="link"]'
export const LINKS = 'a[href], [role="link"]'
export const CONTROL_LABEL = ['labels', 'aria-label', 'title', 'value', 'name', 'id', ...OWN_TEXT]
export const LINK_LABEL = ['aria-label', 'title', 'name', 'id', ...OWN_TEXT]

/** @param {AnyElement} element @param {string} role */
const hasRole = (element, role) => attribute(element, 'role').toLowerCase() === role

/** @param {AnyElement} element */
export const isLink = element => tagOf(element) === 'a' || hasRole(element, 'link')

/** @param {AnyElement} element */
export const isButton = element =>
  ['button', 'input', 'summary'].includes(tagOf(element)) || hasRole(element, 'button')

/** True also for parts of such a button, whatever its role, and outside its form. @param {AnyElement} element */
export function submitsOrResets(element) {
  const button = /** @type {HTMLInputElement | null} */ (element.closest('button, input'))
  return Boolean(button?.form && ['submit', 'reset', 'image'].includes(button.type))
}

/** @param {AnyElement} element */
export function isSafeButton(element) {
  const tag = tagOf(element)
  if (tag === 'summary' || (['button', 'input'].includes(tag) && typeOf(element) === 'button')) return true
  return hasRole(element, 'button') && !element.closest('form') && !submitsOrResets(element)
}

/**
 * Clicks once, after the events that a mouse sends: many menus and tabs open by those alone.
 * @param {AnyElement} control
 */
export function press(control) {
  const box = control.getBoundingClientRect()
  const middle = { clientX: box.x + box.width / 2, clientY: box.y + box.height / 2 }
  const mouse = { ...middle, bubbles: true, cancelable: true, composed: true, detail: 1 }
  const pointer = { ...mouse, pointerType: 'mouse', isPrimary: true }
  control.dispatchEvent(new PointerEvent('pointerdown', { ...pointer, buttons: 1 }))
  control.dispatchEvent(new MouseEvent('mousedown', { ...mouse, buttons: 1 }))
  control.dispatchEvent(new PointerEvent('pointerup', pointer))
  control.dispatchEvent(new MouseEvent('mouseup', mouse))
  control.click()
}

/**
 * Clicks a widget that is technically a submit button: the page hears of the click, but its form stays.
 * @param {AnyElement} widget @param {() => void} click
 */
export function withoutSending(widget, click) {
  const guard = new AbortController()
  const avert = (/** @type {Event} */ event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  for (const mishap of submitsOrResets(widget) ? ['submit', 'reset'] : [])
    addEventListener(mishap, avert, { capture: true, signal: guard.signal })
  click()
  guard.abort()
}

/** Absolute, and empty unless it is http or https. @param {string} address @param {string} base */
export function webAddress(address, base) {
  try {
    const { protocol, href } = new URL(address, base)
    return address && ['http:', 'https:'].includes(protocol) ? href : ''
  } catch {
    return ''
  }
}

/** In an SVG, `href` is an object. @param {AnyElement} element */
const hrefOf = element => (typeof element.href === 'string' && element.href) || attribute(element, 'href')

/**
 * Only a click handler could make such a link do something, and links are never clicked.
 * @param {AnyElement} element
 */
export const leadsNowhere = element => ['#', ''].includes(attribute(element, 'href').trim())

/** @param {AnyElement} element */
export const linkAddress = element => webAddress(hrefOf(element), location.href)

/**
 * Resolved against the document's base. Elements other than `a` may name it in `data-href`.
 * @param {AnyElement} element
 */
export const declaredAddress = element =>
  webAddress(
    tagOf(element) === 'a' ? hrefOf(element) : attribute(element, 'href') || attribute(element, 'data-href'),
    document.baseURI,
  )

/**
 * An element that is both a link and a button must pass as both.
 * @param {AnyElement} element @param {string} label @param {RegExp} blockedLabels
 */
export const isSafeControl = (element, label, blockedLabels) =>
  !blockedLabels.test(label) &&
  (!isLink(element) || linkAddress(element) !== '') &&
  (!isButton(element) || isSafeButton(element))

/** @param {AnyElement} element */
export const controlFacts = element => ({
  ...tagAndRole(element),
  type: typeOf(element),
  kind: isLink(element) ? 'link' : 'button',
  href: isLink(element) ? linkAddress(element) : '',
})
