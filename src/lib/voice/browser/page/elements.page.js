/** What every script in the person's page knows of texts and elements. */
import { SENSITIVE_TEXT } from '../wordLists'

/** @typedef {HTMLElement & Record<string, any>} AnyElement A page's element may have or lack any property. */

export const REDACTED = '[redacted]'

/** @param {unknown} text */
export const clean = text =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()

/**
 * As texts are compared: a spoken "what's" may have a curly apostrophe, a Hebrew name with marks of its direction, and
 * an accent with its letter or beside it.
 * @param {unknown} text
 */
export const normalized = text =>
  clean(String(text ?? '').replace(/\p{Cf}/gu, ''))
    .normalize('NFC')
    .toLowerCase()
    .replaceAll('’', "'")

/** These scripts put no blanks between words. */
export const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

/** Splits a program's names: "user_name" and "userName" become "user name". @param {string} text */
export const inWords = text => text.replaceAll('_', ' ').replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')

/** Never leaves half an emoji. @param {string} text @param {number} longest */
export const cut = (text, longest) => text.slice(0, longest).replace(/[\ud800-\udbff]$/, '')

/** @param {string} text */
export const isSensitive = text => SENSITIVE_TEXT.test(text)

/** The whole text is judged, also what the cut drops. @param {string} text */
export const redacted = (text, longest = text.length) => (isSensitive(text) ? REDACTED : cut(text, longest))

/** The first of each kind. @template Item @param {Item[]} items @param {(item: Item) => string} kindOf */
export function distinctBy(items, kindOf) {
  const seen = new Set()
  return items.filter(item => {
    const kind = kindOf(item)
    return !seen.has(kind) && seen.add(kind)
  })
}

/** In document order. @param {string} selector @param {ParentNode} within */
export const all = (selector, within = document) =>
  /** @type {AnyElement[]} */ ([...within.querySelectorAll(selector)])

/** A selector. @param {string[]} roles */
export const withRole = (...roles) => roles.map(role => `[role="${role}"]`).join(', ')

/** Null when only the page has the focus. */
export function focusedElement() {
  const element = /** @type {AnyElement | null} */ (document.activeElement)
  return element === document.body || element === document.documentElement ? null : element
}

/** As written, and empty when absent. @param {Element} element @param {string} name */
export const attribute = (element, name) => element.getAttribute(name) ?? ''

/** @param {Element} element */
export const tagOf = element => element.tagName.toLowerCase()

/** A `button` that names no type has the type "submit". @param {AnyElement} element */
export const typeOf = element => String(attribute(element, 'type') || element.type || '').toLowerCase()

/** @param {AnyElement} element */
export const tagAndRole = element => ({ tag: tagOf(element), role: attribute(element, 'role') })

/** @param {AnyElement} element */
export const shownText = element => clean(element.innerText || element.textContent)

/** The element's own text, as sources of a label. */
export const OWN_TEXT = ['innerText', 'textContent']
export const SHORT_FIELD_LABEL = ['labels', 'aria-label', 'placeholder', 'name', 'id']
export const FIELD_LABEL = [...SHORT_FIELD_LABEL, ...OWN_TEXT]

/** As React's `useId` generates them: no name for anything, and dreadful to hear. */
const MADE_UP_ID = /_r_\w+_|:r\w+:|«r\w+»/

/** The elements that `aria-labelledby` names. @param {Element} element */
export const labelledBy = element =>
  attribute(element, 'aria-labelledby')
    .split(/\s+/)
    .flatMap(id => /** @type {AnyElement | null} */ (document.getElementById(id)) ?? [])

/**
 * A label may lie around its field, and the field's options and value are no part of the name.
 * @param {AnyElement} label
 */
const captionText = label =>
  all('select, textarea', label).reduce(
    (text, field) => text.replace(shownText(field), () => ' '),
    shownText(label),
  )

/** @type {Map<Element | null, AnyElement[]> | undefined} */
let labelsByField

/** `labels` searches the whole page each time it is read. @param {AnyElement} element */
export function labelsOf(element) {
  if (!labelsByField) {
    labelsByField = new Map()
    for (const label of all('label'))
      labelsByField.set(label.control, [...(labelsByField.get(label.control) ?? []), label])
  }
  return labelsByField.get(element) ?? []
}

/** @param {AnyElement} element @param {string} source "labels", one of `OWN_TEXT`, or an attribute's name. */
export function textFrom(element, source) {
  if (source === 'labels') {
    const captions = new Set([...labelsOf(element), ...labelledBy(element)])
    captions.delete(element)
    return clean([...captions].map(captionText).join(' '))
  }
  const text = clean(OWN_TEXT.includes(source) ? element[source] : element.getAttribute(source))
  return source === 'id' && MADE_UP_ID.test(text) ? '' : text
}

/** All of these sources that say something, repeats included. @param {AnyElement} element @param {string[]} sources */
export const labelOf = (element, sources) =>
  sources
    .map(source => textFrom(element, source))
    .filter(Boolean)
    .join(' ')

/** The first of these sources that says something. @param {AnyElement} element @param {string[]} sources */
export const firstTextOf = (element, sources) =>
  sources.reduce((found, source) => found || textFrom(element, source), '')

/** @param {Element} element @param {string} state */
export const hasAria = (element, state) => element.getAttribute(`aria-${state}`) === 'true'

/** Also true inside a disabled fieldset or group of options. @param {AnyElement} element */
export const isDisabled = element =>
  element.disabled === true || element.matches(':disabled') || hasAria(element, 'disabled')

/** @param {AnyElement} element */
export const isReadOnly = element => element.readOnly === true || hasAria(element, 'readonly')

/** @param {AnyElement} element */
export const isRequired = element => element.required === true || hasAria(element, 'required')

/** Ignores whether it is covered, transparent or scrolled away. @param {Element} element */
export function isVisible(element) {
  const { width, height } = element.getBoundingClientRect()
  if (!(width > 0 && height > 0)) return false
  const { display, visibility } = getComputedStyle(element)
  return display !== 'none' && visibility !== 'hidden'
}

/** Jumps, even if the page scrolls smoothly. @param {Element} element */
export const scrollToMiddle = element =>
  element.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' })

/** Whether it has the focus afterwards. @param {HTMLElement} element */
export function takeFocus(element) {
  scrollToMiddle(element)
  element.focus()
  return document.activeElement === element
}
