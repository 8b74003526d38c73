/** What all page scripts know about elements. Those of a frame have classes of their own, so none asks `instanceof`. */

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

/** Of the focus in a shadow root or a frame, a document names only the host. */
export function focusedElement({ inFrames = false } = {}) {
  /** @type {any} */
  let el = document.activeElement
  for (;;) {
    const inner = (el?.shadowRoot ?? (inFrames ? el?.contentDocument : null))?.activeElement
    if (!inner) return el
    el = inner
  }
}

/** Also outside the element's shadow root, since a click bubbles there. @param {any} el @param {string} selector @returns {any} */
export const enclosing = (el, selector) =>
  el && (el.closest(selector) ?? enclosing(el.getRootNode().host, selector))

/** @param {Element} el */
export function typeOf(el) {
  if (el.localName === 'input') return (el.getAttribute('type') || 'text').toLowerCase()
  return el.localName === 'select' ? 'select' : ''
}

/** Also once the page's "show" button has made plain text of it: a read leaves its mark. @param {Element} el */
export const isPassword = el =>
  typeOf(el) === 'password' || el.matches('input:is([data-nuvro-password], [autocomplete$="-password" i])')

/** What it holds is never told to an agent. @param {Element} el */
export const isSecret = el =>
  isPassword(el) || el.matches('input:is([autocomplete~=cc-number i], [autocomplete~=cc-csc i])')

/** What the picture says in a control that has no words of its own. @param {Element} el */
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
