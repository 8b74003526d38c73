/** Reads the page, and numbers what can be clicked or filled, separately for every frame and shadow root. */
import { iconLabel, isField, isPassword, isSecret, oneLine, typeOf } from './elements.page.js'

const INTERACTIVE = `a[href], button, input:not([type=hidden]), textarea, select, summary, [role=button], [role=link],
  [role=tab], [role=menuitem], [role=checkbox], [role=option], [contenteditable=""], [contenteditable=true], [onclick]`
const MAX_TEXT = 6000
const MAX_LISTED = 150
const MAX_NUMBERED = 2000
const MAX_OPTIONS = 20
const MAX_DEPTH = 4

/** With `words`, lists all elements that contain them, and only those. */
export function snapshot(words = '') {
  const query = words.toLowerCase()
  const counter = /** @type {{ __nuvroSnap?: number }} */ (window)
  const snap = (Number(counter.__nuvroSnap) || 0) + 1
  counter.__nuvroSnap = snap
  document.documentElement.setAttribute('data-nuvro-snap', String(snap))

  /** @type {object[]} */
  const elements = []
  let numbered = 0
  let unreadable = 0
  const hasRoom = () => query || elements.length < MAX_LISTED
  /** @param {{ ref: string, kind: string, label: string, options?: string[] }} entry */
  function list(entry, href = '') {
    const text = [entry.label, href, ...(entry.options ?? [])].join(' ')
    if (text.toLowerCase().includes(query)) elements.push(entry)
  }

  /** @param {Document | ShadowRoot} root @param {string[]} path */
  function walk(root, path) {
    if (path.length > MAX_DEPTH) return
    const count = { f: 0, s: 0, elements: 0 }
    /** @param {Element} host @param {'f' | 's'} kind */
    function pathInto(host, kind) {
      const segment = kind + ++count[kind]
      host.setAttribute('data-nuvro-frame', segment)
      return [...path, segment]
    }

    for (const el of root.querySelectorAll('*')) {
      el.removeAttribute('data-nuvro-ref')
      el.removeAttribute('data-nuvro-frame')
      if (typeOf(el) === 'password') el.setAttribute('data-nuvro-password', '')
      if (numbered >= MAX_NUMBERED) continue
      if (el.localName === 'iframe' || el.localName === 'frame') {
        const inner = pathInto(el, 'f')
        const { contentDocument } = /** @type {HTMLIFrameElement} */ (el)
        if (contentDocument?.documentElement) walk(contentDocument, inner)
        else {
          unreadable++
          if (hasRoom()) list({ ref: inner.join('.'), kind: 'frame', label: '(unreadable frame)' })
        }
        continue
      }
      if (el.shadowRoot) walk(el.shadowRoot, pathInto(el, 's'))
      if (!el.matches(INTERACTIVE) || !isVisible(el)) continue
      numbered++
      const ref = [...path, ++count.elements].join('.')
      el.setAttribute('data-nuvro-ref', ref)
      if (hasRoom()) list({ ref, ...entryOf(el, query) }, el.getAttribute('href') ?? '')
    }
  }
  walk(document, [])

  const text = bodyText()
  return {
    url: location.href,
    title: document.title,
    text: text.slice(0, MAX_TEXT),
    truncated: text.length > MAX_TEXT,
    elements,
    total: numbered + unreadable,
    query,
    snap,
    scroll: { y: Math.round(scrollY), height: document.documentElement.scrollHeight, viewport: innerHeight },
  }
}

/** @param {Element} el */
function isVisible(el) {
  const { width, height } = el.getBoundingClientRect()
  if (width < 2 || height < 2) return false
  const { visibility, opacity } = getComputedStyle(el)
  return visibility !== 'hidden' && Number(opacity || 1) > 0.05
}

/** @param {any} el @param {string} query */
function entryOf(el, query) {
  const type = typeOf(el)
  const value = isSecret(el) ? '' : String(el.value ?? '')
  const labels = [
    el.getAttribute('aria-label'),
    type !== 'select' && (el.innerText || el.textContent),
    ...['placeholder', 'title', 'alt', 'name'].map(name => el.getAttribute(name)),
    isPassword(el) ? 'Password field' : value,
    iconLabel(el),
  ]
  const label = labels.map(text => oneLine(text, 80)).find(Boolean) ?? ''
  const kind = isField(el) ? 'field' : el.localName === 'a' ? 'link' : 'button'
  if (type === 'select') return { kind, type, label, ...choicesOf(el, query) }
  if (type === 'checkbox' || type === 'radio')
    return { kind, type, label, value: el.checked ? 'checked' : 'unchecked' }
  return { kind, type, label, value: kind === 'field' ? value.slice(0, 60) : '' }
}

/** @param {HTMLSelectElement} select @param {string} query */
function choicesOf({ options, selectedOptions }, query) {
  const chosen = selectedOptions[0] ?? options[0]
  const offered = [...options]
    .map(({ text, value }) => oneLine(text || value, 50))
    .filter(text => text !== '' && text.toLowerCase().includes(query))
  return {
    value: oneLine(chosen?.text || chosen?.value, 60),
    options: offered.slice(0, MAX_OPTIONS),
    optionsOmitted: Math.max(0, offered.length - MAX_OPTIONS),
  }
}

/** Keeps tabs, which separate a table's cells. */
const bodyText = () =>
  (document.body?.innerText || document.body?.textContent || '')
    .replace(/\r\n?/g, '\n')
    .replace(/[^\t\n]+/g, cell => cell.replace(/ +/g, ' ').trim())
    .replace(/\n{3,}/g, '\n\n')
    .trim()
