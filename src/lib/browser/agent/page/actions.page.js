/** What an agent's actions do inside the page. A refusal is a result with `error`. */
import { enclosing, focusedElement, isPassword, isSecret, resolveRef } from './elements.page.js'

const PASSWORD = { error: 'That is a password field. Ask the person to type it themselves.' }
const SECRET = {
  error: 'This page holds a password or card details, so no script runs on it. Use browser_read.',
}

/**
 * A `ref` holds only for the latest read.
 * @param {string} ref @param {number | null} generation @param {(el: Element) => object} act
 */
export function onElement(ref, generation, act) {
  if (generation !== null && document.documentElement.getAttribute('data-nuvro-snap') !== String(generation))
    return { error: 'The page changed since you last read it. Call browser_read and use the new numbers.' }
  const el = resolveRef(ref)
  if (!el) return { error: `No element ${ref} on this page. Read the page again for fresh numbers.` }
  el.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
  return act(el)
}

/** @param {HTMLElement} el */
export function click(el) {
  const href = enclosing(el, 'a[href]')?.getAttribute('href')
  // SVG elements have no `click`.
  if (el.click) el.click()
  else el.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, composed: true }))
  return { leaves: href !== undefined && !href.startsWith('#') }
}

/** Chooses a dropdown's option, or selects a field's text so that typing replaces it. @param {any} el @param {string} text */
export function prepareTyping(el, text) {
  if (isPassword(el)) return PASSWORD
  el.focus()
  const focusIsElsewhere = focusedElement({ inFrames: true }) !== el
  if (el.localName === 'select') return { focusIsElsewhere, ...choose(el, text.trim().toLowerCase()) }
  if (el.isContentEditable) el.ownerDocument.getSelection().selectAllChildren(el)
  else el.select?.()
  return { focusIsElsewhere }
}

/** @param {HTMLSelectElement} select @param {string} wanted */
function choose(select, wanted) {
  /** @param {(name: string) => boolean} fits */
  const first = fits =>
    [...select.options].find(
      ({ value, text }) => fits(value.toLowerCase()) || fits(text.trim().toLowerCase()),
    )
  const option = first(name => name === wanted) ?? first(name => name.includes(wanted))
  if (!option) return { error: 'No matching option in this dropdown.' }
  select.selectedIndex = option.index
  for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }))
  return { selected: true }
}

/** Checks the focus again, as the page may have moved it. @param {string} text */
export function insertText(text) {
  const el = focusedElement({ inFrames: true })
  if (el && isPassword(el)) return PASSWORD
  const inserted = el?.ownerDocument.execCommand('insertText', false, text)
  return inserted || !text ? {} : { error: 'That element takes no text. Type into a field.' }
}

/** @param {Element} el */
export function centreOf(el) {
  const { x, y, width, height } = el.getBoundingClientRect()
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

/** @param {1 | -1} direction */
export const scrollScreen = direction =>
  scrollBy({ top: direction * Math.round(innerHeight * 0.85), behavior: 'instant' })

/** @param {string} selector @param {string} text */
export function shows(selector, text) {
  try {
    if (selector && document.querySelector(selector)) return true
  } catch {
    // An invalid selector matches nothing.
  }
  return text !== '' && (document.body?.innerText || document.body?.textContent || '').includes(text)
}

/** Checked before an agent's expression runs. */
export const refuseSecrets = () => (holdsSecret(document) ? SECRET : {})

/**
 * Runs where an expression can only read, and returns text.
 * @param {string | null} ref @param {(el?: Element | null) => unknown} expression
 */
export function readExpression(ref, expression) {
  try {
    const el = ref ? resolveRef(ref) : null
    return JSON.stringify({ text: asText(expression.call(el, el)).slice(0, 4000) })
  } catch (thrown) {
    return JSON.stringify({ error: String(/** @type {any} */ (thrown)?.message || thrown) })
  }
}

/**
 * Searches every frame and shadow root that a page's script could reach.
 * @param {Document | ShadowRoot | null | undefined} root @returns {boolean}
 */
const holdsSecret = root =>
  [...(root?.querySelectorAll('*') ?? [])].some(
    (/** @type {any} */ el) => (el.value && isSecret(el)) || holdsSecret(el.shadowRoot ?? el.contentDocument),
  )

/** @param {unknown} value */
function asText(value) {
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}
