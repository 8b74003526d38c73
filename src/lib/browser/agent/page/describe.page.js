/** Tells the gates what a click or a key would hit. */
import { enclosing, focusedElement, iconLabel, isField, oneLine, resolveRef } from './elements.page.js'

const CONTROLS = `button, a[href], input, select, summary, [role=button], [role=link], [role=checkbox], [role=switch],
  [role=menuitem], [role=radio]`

/**
 * Without a ref, the focused element. `climb` goes up to the control around it.
 * @param {string | null} ref @param {boolean} climb
 */
export function describe(ref, climb) {
  const named = ref ? resolveRef(ref) : focusedElement()
  const el = (climb && enclosing(named, CONTROLS)) || named
  if (!el || el.localName === 'body' || el.localName === 'html') return { missing: true }

  const tag = el.localName
  const type = (el.getAttribute('type') ?? '').toLowerCase()
  const form = el.form ?? el.closest('form')
  const formNames = form ? attributes(form, 'action', 'name', 'id') : []
  const labels = [
    el.getAttribute('aria-label'),
    labelledBy(el),
    el.innerText,
    el.textContent,
    el.value,
    ...attributes(el, 'title', 'alt'),
    iconLabel(el),
  ]
  const value = tag === 'input' ? ['value'] : []
  return {
    tag,
    type,
    role: cleaned(el.getAttribute('role')),
    label: labels.map(cleaned).find(Boolean) ?? '',
    extra: joined(attributes(el, 'name', 'id', ...value, 'title', 'formaction', 'data-testid')),
    href: tag === 'a' && typeof el.href === 'string' ? el.href : '',
    autocomplete: cleaned(el.getAttribute('autocomplete')),
    inForm: Boolean(form),
    // Each part is cut by itself, so that a long address leaves room for the buttons.
    formText: form ? [joined(formNames), ...buttonWords(form)].filter(Boolean).join(' ') : '',
    pageUrl: location.href.slice(0, 300),
    searchForm:
      /search/i.test(formNames.join(' ')) ||
      Boolean(form?.matches('[role=search], :has(input[type=search])')),
    isField: isField(el),
    isSubmit:
      tag === 'input'
        ? type === 'submit' || type === 'image'
        : tag === 'button' && Boolean(form) && (type === '' || type === 'submit'),
  }
}

/** @param {any} el */
const labelledBy = el =>
  joined(
    cleaned(el.getAttribute('aria-labelledby'))
      .split(' ')
      .map(id => el.getRootNode().getElementById(id)?.textContent),
  )

/** A button may stand outside the form that it sends. @param {any} form */
const buttonWords = form =>
  [...form.getRootNode().querySelectorAll('button, input[type=submit], input[type=image]')]
    .filter(el => el.form === form)
    .slice(0, 8)
    .map(el =>
      cleaned(el.getAttribute('aria-label') || el.innerText || el.value || el.title || iconLabel(el)),
    )

/** @param {Element} el @param {string[]} names */
const attributes = (el, ...names) => names.map(name => el.getAttribute(name))

/** @param {unknown} text */
const cleaned = text => oneLine(text, 200)

/** @param {unknown[]} texts */
const joined = texts => cleaned(texts.filter(Boolean).join(' '))
