/** Finds the field that an action is about, the focused one or the one that a spoken name fits best, and answers for it. */
import { CONTROL_LABEL, LINK_LABEL, LINKS, PAGE_CONTROLS } from '../page/controls.page.js'
import {
  all,
  attribute,
  clean,
  FIELD_LABEL,
  focusedElement,
  isDisabled,
  isReadOnly,
  labelOf,
  redacted,
  SHORT_FIELD_LABEL,
  tagAndRole,
  tagOf,
  typeOf,
  withRole,
} from '../page/elements.page.js'
import {
  FORM_FIELDS,
  heldText,
  isInputOf,
  isMasked,
  isSecret,
  VALUE_FIELDS,
} from '../page/formFields.page.js'
import { bestNamed } from '../page/lookup.page.js'
import { isBehindDialog, isBelowOverlay } from '../page/reach.page.js'
import { CONTROL_LIST, EDITING_LIST, FIELD_LIST } from '../wordLists'
import { isLookDue } from './look.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { ElementSet, FieldRule } from './fieldRule' */

const TEXT_FIELDS = `input, textarea, [contenteditable="true"], ${withRole('textbox', 'searchbox')}`
const DROPDOWNS = `select, input[list], ${withRole('combobox')}`
const STEPPED_INPUTS = ['number', 'range', 'date', 'time', 'datetime-local', 'month', 'week']
const OUT_OF_REACH = ['button', 'submit', 'reset', 'file', 'hidden', 'password']
const WITHOUT_TEXT = [...OUT_OF_REACH, 'checkbox', 'radio']

/** A selector, and the types of `input` that it leaves out. @type {Record<ElementSet, [string, string[]?]>} */
const ELEMENT_SETS = {
  field: [VALUE_FIELDS],
  value: [`${VALUE_FIELDS}, ${withRole('slider')}`, [...WITHOUT_TEXT, 'image']],
  status: [`${FORM_FIELDS}, ${withRole('slider', 'radio')}`, [...OUT_OF_REACH, 'image']],
  focusedValidation: [FORM_FIELDS],
  namedValidation: [`${FORM_FIELDS}, ${withRole('radio')}`, [...OUT_OF_REACH, 'image']],
  text: [TEXT_FIELDS, WITHOUT_TEXT],
  editable: [VALUE_FIELDS, WITHOUT_TEXT],
  dropdown: [DROPDOWNS],
  dropdownOrList: [`${DROPDOWNS}, ${withRole('listbox')}`],
  checkable: [`input[type="checkbox"], ${withRole('checkbox', 'switch')}`],
  radio: [`input[type="radio"], ${withRole('radio')}`],
  stepper: [`${STEPPED_INPUTS.map(type => `input[type="${type}"]`)}, ${withRole('spinbutton', 'slider')}`],
  control: [PAGE_CONTROLS],
  link: [LINKS],
}

const LABEL_SOURCES = {
  field: FIELD_LABEL,
  short: SHORT_FIELD_LABEL,
  control: CONTROL_LABEL,
  link: LINK_LABEL,
}
const BLOCKED_LABELS = { field: FIELD_LIST, editing: EDITING_LIST, control: CONTROL_LIST }

/**
 * `work` answers what it found or did, or why it refuses: a key of the rule's codes, or a code that needs none.
 * @param {FieldRule} rule
 * @param {(field: AnyElement, label: string) => object | string} work
 * @param {(field: AnyElement) => boolean} isCandidate What a named field must be besides.
 */
export function withField(rule, work, isCandidate = () => true) {
  const { query, codes = {} } = rule
  const refusal = (/** @type {string} */ reason) => ({ ok: false, error: codes[reason] ?? reason, query })
  const found = query ? namedField(rule, query, isCandidate) : focusedField(rule)
  if (typeof found === 'string') return refusal(found)
  if (query && rule.mustBe === 'writable' && isBelowOverlay(found.element)) return refusal('none')

  const { element, label, ...place } = found
  const outcome = isBlocked(rule, label) ? 'unsafe' : work(element, label)
  const facts = {
    // A label that decided nothing is read again: it may hold the text that was just written.
    label: redacted(query || rule.blockedBy ? label : labelOf(element, sourcesOf(rule, element)), 240),
    ...tagAndRole(element),
    type: rule.typeAsWritten ? attribute(element, 'type') : typeOf(element),
  }
  if (typeof outcome === 'string') return { ...refusal(outcome), ...facts }
  if (rule.focusAfterwards) element.focus()
  return { ok: true, isLookDue: isLookDue(), active: true, query, ...facts, ...place, ...outcome }
}

/** @param {AnyElement} element @param {ElementSet} set */
export function belongsTo(element, set) {
  const [selector, leftOut = []] = ELEMENT_SETS[set]
  return element.matches(selector) && !isInputOf(element, ...leftOut)
}

/** A button has a value too, but never shows it. @param {AnyElement} field */
export const hasValue = field => typeof field.value === 'string' && tagOf(field) !== 'button'

/** For a drop-down list, the chosen option's text. @param {AnyElement} field */
export const contentOf = field =>
  tagOf(field) === 'select' ? clean(field.selectedOptions[0]?.text) : heldText(field)

/** Null where the field has no caret. @param {AnyElement} field */
export const caretOf = field => ({
  selectionStart: field.selectionStart ?? null,
  selectionEnd: field.selectionEnd ?? null,
})

/** @param {FieldRule} rule */
function focusedField(rule) {
  const focused = focusedElement()
  const element = /** @type {AnyElement | null} */ (rule.set === 'link' ? focused?.closest(LINKS) : focused)
  if (!element || isBehindDialog(element)) return 'none'
  if (rule.set && !belongsTo(element, rule.set)) return 'unsupported'
  if (isLocked(rule, element)) return rule.codes?.locked ? 'locked' : 'unsafe'
  return { element, label: labelOf(element, sourcesOf(rule, element)) }
}

/** @param {FieldRule} rule @param {string} query @param {(field: AnyElement) => boolean} isCandidate */
function namedField(rule, query, isCandidate) {
  const { set = 'field' } = rule
  const fields = all(ELEMENT_SETS[set][0]).filter(field => belongsTo(field, set))
  const sources = sourcesOf(rule)
  const isSafe = (/** @type {AnyElement} */ field) => !isBlocked(rule, labelOf(field, sources))
  const blocked = rule.blockedMatchRefuses ? fields.filter(field => !isSafe(field)) : []
  return (
    bestNamed(blocked, query, sources, () => true) ??
    bestNamed(
      fields,
      query,
      sources,
      field => isSafe(field) && !isLocked(rule, field) && isCandidate(field),
    ) ??
    'none'
  )
}

/** A button is named by its `value` attribute, but UI frameworks keep a typed password there too. @param {FieldRule} rule @param {AnyElement} [element] */
function sourcesOf({ label = 'field' }, element) {
  const holdsSecret = element && (isMasked(element) || (belongsTo(element, 'text') && isSecret(element)))
  return LABEL_SOURCES[label].filter(source => !(source === 'value' && holdsSecret))
}

/** @param {FieldRule} rule @param {string} label */
const isBlocked = ({ blockedBy }, label) => blockedBy !== undefined && BLOCKED_LABELS[blockedBy].test(label)

/** @param {FieldRule} rule @param {AnyElement} field */
const isLocked = ({ mustBe }, field) =>
  (mustBe !== undefined && isDisabled(field)) || (mustBe === 'writable' && isReadOnly(field))
