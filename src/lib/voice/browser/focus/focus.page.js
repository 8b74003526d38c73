/** Moves the focus to a field, a control, a heading or a landmark. Each answers `ok` only if the element took it. */
import {
  CONTROL_LABEL,
  controlFacts,
  isButton,
  isLink,
  isSafeControl,
  PAGE_CONTROLS,
} from '../page/controls.page.js'
import {
  all,
  attribute,
  cut,
  FIELD_LABEL,
  focusedElement,
  isDisabled,
  isReadOnly,
  isRequired,
  labelOf,
  OWN_TEXT,
  redacted,
  SHORT_FIELD_LABEL,
  tagAndRole,
  tagOf,
  takeFocus,
} from '../page/elements.page.js'
import { FORM_FIELDS, isEmptyField, isInputOf, isInvalid } from '../page/formFields.page.js'
import { isCalled, rankOf } from '../page/lookup.page.js'
import {
  HEADINGS,
  headingText,
  IMPLICIT_ROLES,
  LANDMARKS,
  landmarkKind,
  landmarkLabel,
  levelOf,
} from '../page/outline.page.js'
import { isReachable, takesFocusByHand } from '../page/reach.page.js'
import { CONTROL_LIST } from '../wordLists'

/** @import { AnyElement } from '../page/elements.page.js' */

const NOT_FOUND = { ok: false }
const LABEL_WITH_TYPE = [...SHORT_FIELD_LABEL, 'type', ...OWN_TEXT]

/** @param {string} query */
export function focusFieldByWords(query) {
  const fields = focusableFields()
  const called = fields.filter(field => isCalled(field, query, LABEL_WITH_TYPE))
  const best = bestScored(
    [...called, ...fields],
    field => {
      const label = labelOf(field, LABEL_WITH_TYPE)
      const rank = rankOf(label, query)
      if (rank >= 0) return rank === 0 ? 100 : 80
      return query.split(/\s+/).every(word => rankOf(label, word) >= 0) ? 60 : 0
    },
    field => !isDisabled(field) && takesFocusByHand(field),
  )
  return best ? { ...focusField(best.element, fields, LABEL_WITH_TYPE), score: best.score } : NOT_FOUND
}

/** @param {boolean} isNext @param {'empty' | 'required' | 'invalid'} state */
export function focusFormField(isNext, state) {
  const fields = focusableFields()
  const states = new Map(
    fields.map(field => {
      const empty = isEmptyField(field)
      return [field, { empty, required: isRequired(field), invalid: isInvalid(field, empty) }]
    }),
  )
  /** @param {AnyElement} field */
  const isKept = field => !isDisabled(field) && !isReadOnly(field) && takesFocusByHand(field)
  const pool = fields.filter(field => states.get(field)?.[state])
  const lacking = state === 'required' ? pool.filter(field => states.get(field)?.empty) : []
  const reference = isNext ? focusedAmong(fields, isKept) : null
  const field = firstAfter(reference, lacking, isKept) ?? firstAfter(reference, pool, isKept)
  return field ? { ...focusField(field, fields, FIELD_LABEL), ...states.get(field) } : NOT_FOUND
}

/** @param {boolean} isNext @param {'control' | 'button' | 'link'} kind */
export function focusPageControl(isNext, kind) {
  const controls = all(PAGE_CONTROLS)
  /** @param {AnyElement} control */
  const isKept = control =>
    !isDisabled(control) &&
    isReachable(control) &&
    isSafeControl(control, labelOf(control, CONTROL_LABEL), CONTROL_LIST)
  const pool = kind === 'control' ? controls : controls.filter(kind === 'link' ? isLink : isButton)
  const control = firstAfter(isNext ? focusedAmong(controls, isKept) : null, pool, isKept)
  if (!control) return NOT_FOUND
  const label = cut(labelOf(control, CONTROL_LABEL), 160)
  return { ...controlFacts(control), label, index: controls.indexOf(control) + 1, ok: takeFocus(control) }
}

/** @param {boolean} isNext @param {string} tag Or "heading", for any level. */
export function focusHeading(isNext, tag) {
  const headings = all(HEADINGS)
  /** @param {AnyElement} heading */
  const isKept = heading => headingText(heading) !== '' && isReachable(heading)
  const pool = headings.filter(heading => tag === 'heading' || tagOf(heading) === tag)
  const heading = firstAfter(isNext ? holdingFocus(headings, isKept) : null, pool, isKept)
  return heading ? focusThisHeading(heading, headings) : NOT_FOUND
}

/** @param {string} query */
export function focusNamedHeading(query) {
  const headings = all(HEADINGS)
  const best = bestScored(
    headings,
    heading => [100, 80, 60, 0, 60, 60][rankOf(headingText(heading), query)] ?? 0,
  )
  return best ? { ...focusThisHeading(best.element, headings), score: best.score } : NOT_FOUND
}

/** @param {boolean} isNext @param {string} role Or "landmark", for any. */
export function focusLandmark(isNext, role) {
  const landmarks = all(LANDMARKS)
  const pool = landmarks.filter(landmark =>
    ['landmark', landmarkKind(landmark).role, IMPLICIT_ROLES[tagOf(landmark)]].includes(role),
  )
  const landmark = firstAfter(isNext ? holdingFocus(landmarks, isReachable) : null, pool, isReachable)
  if (!landmark) return NOT_FOUND
  const label = redacted(landmarkLabel(landmark), 140)
  return {
    ...landmarkKind(landmark),
    label,
    index: landmarks.indexOf(landmark) + 1,
    ok: focusAnyway(landmark),
  }
}

const focusableFields = () =>
  all(FORM_FIELDS).filter(field => !isInputOf(field, 'button', 'submit', 'reset', 'file', 'hidden'))

/** @param {AnyElement} field @param {AnyElement[]} fields @param {string[]} sources */
function focusField(field, fields, sources) {
  const ok = takeFocus(field)
  if (['input', 'textarea'].includes(tagOf(field)) && !isInputOf(field, 'checkbox', 'radio')) field.select()
  // A region's label is what was typed into it.
  const label = redacted(labelOf(field, sources), 160)
  return { ok, ...tagAndRole(field), type: attribute(field, 'type'), label, index: fields.indexOf(field) + 1 }
}

/** @param {AnyElement} heading @param {AnyElement[]} headings */
const focusThisHeading = (heading, headings) => ({
  tag: tagOf(heading),
  level: levelOf(heading),
  text: redacted(headingText(heading), 160),
  index: headings.indexOf(heading) + 1,
  ok: focusAnyway(heading),
})

/** For elements that take no focus by themselves. @param {AnyElement} element */
function focusAnyway(element) {
  if (!element.hasAttribute('tabindex')) element.setAttribute('tabindex', '-1')
  return takeFocus(element)
}

/** @typedef {(element: AnyElement) => boolean} Test */

/** @param {AnyElement[]} elements @param {Test} isKept */
const focusedAmong = (elements, isKept) =>
  elements.find(element => element === document.activeElement && isKept(element))

/**
 * The innermost element: after an outer landmark, the next one would be the nested one again.
 * @param {AnyElement[]} elements @param {Test} isKept
 */
function holdingFocus(elements, isKept) {
  const active = focusedElement()
  return elements.findLast(element => element.contains(active) && isKept(element))
}

/**
 * Starts over at the end.
 * @param {AnyElement | null | undefined} reference @param {AnyElement[]} pool @param {Test} isKept
 */
function firstAfter(reference, pool, isKept) {
  /** @type {Test} */
  const follows = element =>
    !reference || Boolean(reference.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  return pool.find(element => follows(element) && isKept(element)) ?? pool.find(isKept)
}

/** Visible, and the earliest of equals. @param {AnyElement[]} elements @param {(element: AnyElement) => number} scoreOf @param {Test} isKept */
const bestScored = (elements, scoreOf, isKept = () => true) =>
  elements
    .map(element => ({ element, score: scoreOf(element) }))
    .sort((one, other) => other.score - one.score)
    .find(({ element, score }) => score > 0 && isKept(element) && isReachable(element))
