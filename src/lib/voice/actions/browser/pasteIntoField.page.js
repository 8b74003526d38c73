/** Fills the field whose label fits a spoken name best. It runs in the person's page and imports nothing. */

const NO_TEXT = ['button', 'submit', 'reset', 'checkbox', 'radio', 'file', 'hidden', 'password']
const FIELDS =
  'input, textarea, select, [contenteditable="true"], [role="textbox"], [role="combobox"], [role="searchbox"], [role="spinbutton"]'

/** @param {unknown} text */
const collapsed = text =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()

/** @param {string} query @param {string} text @param {string} blockedLabels A pattern. */
export function pasteIntoField(query, text, blockedLabels) {
  const [wanted, blocked] = [collapsed(query).toLowerCase(), new RegExp(blockedLabels, 'i')]
  const [best] = /** @type {any[]} */ ([...document.querySelectorAll(FIELDS)])
    .filter(field => field.tagName !== 'INPUT' || !NO_TEXT.includes(field.type))
    .map((field, position) => {
      const label = labelOf(field)
      return { field, label, index: position + 1, score: scoreOf(label.toLowerCase(), wanted) }
    })
    .filter(({ field, label, score }) => score >= 0 && !blocked.test(label) && isUsable(field))
    .sort((one, other) => one.score - other.score)
  if (!best) return { ok: false, error: 'no_safe_named_clipboard_field', query }

  const { field, label, index, score } = best
  const type = String(field.getAttribute('type') || field.type || '').toLowerCase()
  const facts = {
    query,
    label,
    tag: field.tagName.toLowerCase(),
    role: field.getAttribute('role') ?? '',
    type,
  }
  const error = fill(field, text)
  if (error) return { ok: false, error, ...facts }
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }))
  const { selectionStart = null, selectionEnd = null } = field
  return { ok: true, ...facts, index, score, valueLength: text.length, selectionStart, selectionEnd }
}

/** @param {any} field */
function labelOf(field) {
  const labels = [...(field.labels ?? [])].map(label => label.innerText || label.textContent)
  const attributes = ['aria-label', 'placeholder', 'name', 'id'].map(name => field.getAttribute(name))
  return [...labels, ...attributes].map(collapsed).filter(Boolean).join(' ')
}

/** The lower the better, and -1 for no match. @param {string} label @param {string} wanted */
const scoreOf = (label, wanted) =>
  [label === wanted, label.startsWith(wanted), label.includes(wanted)].indexOf(true)

/** @param {any} field */
function isUsable(field) {
  const isMarked = ['aria-disabled', 'aria-readonly'].some(name => field.getAttribute(name) === 'true')
  if (isMarked || field.disabled || field.readOnly) return false
  const [{ width, height }, { display, visibility }] = [
    field.getBoundingClientRect(),
    getComputedStyle(field),
  ]
  return width > 0 && height > 0 && display !== 'none' && visibility !== 'hidden'
}

/** Answers why it couldn't. @param {any} field @param {string} text */
function fill(field, text) {
  if (field.tagName === 'SELECT') {
    const option = optionFor([...field.options], text.toLowerCase())
    if (!option || option.disabled) return 'clipboard_select_option_not_found'
    field.value = option.value
  } else if (field.isContentEditable || field.getAttribute('contenteditable') === 'true')
    field.textContent = text
  else if ('value' in field) {
    field.value = text
    try {
      field.setSelectionRange(text.length, text.length)
    } catch {
      // Numbers, dates and e-mail addresses have no caret to place.
    }
  } else return 'field_not_editable'
  return ''
}

/** @param {HTMLOptionElement[]} options @param {string} wanted */
const optionFor = (options, wanted) =>
  options.find(({ text }) => collapsed(text).toLowerCase() === wanted) ??
  options.find(({ value }) => collapsed(value).toLowerCase() === wanted) ??
  options.find(({ text }) => collapsed(text).toLowerCase().includes(wanted))
