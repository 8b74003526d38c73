/** What all page scripts know about elements. Those of a frame have other classes, so `instanceof` is never used. */

const NOT_FOR_TYPING = ['button', 'submit', 'checkbox', 'radio', 'reset', 'image']

/** "3" is an element of the page itself, "f1.s2.4" one in the second shadow root of the first frame. @param {string} ref */
export function resolveRef(ref) {
  /** @type {Document | ShadowRoot | null | undefined} */
  let root = document
  for (const segment of ref.split('.').slice(0, -1)) {
    /** @type {HTMLIFrameElement | null | undefined} */
    const host = root?.querySelector(`[data-nuvro-frame="${segment}"]`)
    root = segment.startsWith('f') ? host?.contentDocument : host?.shadowRoot
  }
  return root?.querySelector(`[data-nuvro-ref="${ref}"]`)
}

/** For a focus inside a shadow root or a frame, `activeElement` names only the host. */
export function focusedElement({ inFrames = false } = {}) {
  /** @type {any} */
  let el = document.activeElement
  for (;;) {
    const inner = (el?.shadowRoot ?? (inFrames ? el?.contentDocument : null))?.activeElement
    if (!inner) return el
    el = inner
  }
}

/**
 * Also searches outside the element's shadow root, as a click bubbles there.
 * @param {any} el @param {string} selector @returns {any}
 */
export const enclosing = (el, selector) =>
  el && (el.closest(selector) ?? enclosing(el.getRootNode().host, selector))

/** @param {Element} el */
export function typeOf(el) {
  if (el.localName === 'input') return (el.getAttribute('type') || 'text').toLowerCase()
  return el.localName === 'select' ? 'select' : ''
}

/**
 * Also true after the page's "show" button has turned it into plain text: a read marks password fields.
 * @param {Element} el
 */
export const isPassword = el =>
  typeOf(el) === 'password' || el.matches('input:is([data-nuvro-password], [autocomplete$="-password" i])')

/** An agent never learns this field's value. @param {Element} el */
export const isSecret = el =>
  isPassword(el) || el.matches('input:is([autocomplete~=cc-number i], [autocomplete~=cc-csc i])')

/** The picture's label in a control without words. @param {Element} el */
export function iconLabel(el) {
  const icon = el.querySelector('[aria-label], img[alt], [title]')
  return ['aria-label', 'alt', 'title'].map(name => icon?.getAttribute(name)).find(Boolean)
}

/** @param {HTMLElement} el */
export const isField = el =>
  el.localName === 'input'
    ? !NOT_FOR_TYPING.includes(typeOf(el))
    : el.localName === 'textarea' || el.localName === 'select' || el.isContentEditable === true

/** @param {unknown} text @param {number} longest */
export const oneLine = (text, longest) =>
  typeof text === 'string' ? text.replace(/\s+/g, ' ').trim().slice(0, longest) : ''
