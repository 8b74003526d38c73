/** Finds the safe button or link that the person named. */
import {
  CONTROL_LABEL,
  controlFacts,
  declaredAddress,
  isSafeControl,
  LINK_LABEL,
  LINKS,
  leadsNowhere,
  linkAddress,
  PAGE_CONTROLS,
  press,
} from '../page/controls.page.js'
import {
  all,
  attribute,
  cut,
  hasAria,
  isDisabled,
  scrollToMiddle,
  tagAndRole,
  takeFocus,
} from '../page/elements.page.js'
import { bestNamed } from '../page/lookup.page.js'
import { isBelowOverlay } from '../page/reach.page.js'
import { CONTROL_LIST, FIELD_LIST } from '../wordLists'

/** @import { AnyElement } from '../page/elements.page.js' */

const NO_CONTROL = { ok: false, error: 'no_safe_named_control' }

/** @param {string} query */
export function focusNamedControl(query) {
  const match = usableControl(query)
  return match ? { ...controlAnswer(match), ok: takeFocus(match.element) } : NO_CONTROL
}

/** @param {string} query */
export function namedControlStatus(query) {
  const match = bestNamed(all(PAGE_CONTROLS), query, CONTROL_LABEL, (control, label) =>
    isSafeControl(control, label, FIELD_LIST),
  )
  if (!match) return NO_CONTROL
  return {
    ...controlAnswer(match),
    disabled: isDisabled(match.element),
    ariaExpanded: attribute(match.element, 'aria-expanded'),
    ariaPressed: attribute(match.element, 'aria-pressed'),
    ariaCurrent: attribute(match.element, 'aria-current'),
  }
}

/** A link is followed without a click, so neither its handlers nor its `target` have a say. @param {string} query */
export function activateNamedControl(query) {
  const match = usableControl(query)
  if (!match) return NO_CONTROL
  const answer = controlAnswer(match)
  scrollToMiddle(match.element)
  const isDead = answer.kind === 'link' ? leadsNowhere(match.element) : !match.element.click
  if (isDead) return { ...answer, ok: false, error: 'control_not_clickable' }
  if (answer.kind === 'link') location.href = answer.href
  else press(match.element)
  return answer
}

/** @param {string} query */
export const linkToOpen = query => namedLink(query, linkAddress, CONTROL_LIST)

/** @param {string} query */
export const linkToCopy = query => namedLink(query, declaredAddress, FIELD_LIST)

/** What sends a form is never pressed, and takes its name from others: "save" is not "Save as new". @param {string} query */
function usableControl(query) {
  const match = bestNamed(
    [...all(PAGE_CONTROLS), ...all('input[type="submit" i], input[type="reset" i]')],
    query,
    CONTROL_LABEL,
    (control, label) => !isDisabled(control) && isSafeControl(control, label, CONTROL_LIST),
  )
  return match && !isBelowOverlay(match.element) ? match : null
}

/** @param {string} query @param {(link: AnyElement) => string} addressOf @param {RegExp} blockedLabels */
function namedLink(query, addressOf, blockedLabels) {
  const match = bestNamed(
    all(LINKS),
    query,
    LINK_LABEL,
    (link, label) => !hasAria(link, 'disabled') && !blockedLabels.test(label) && addressOf(link) !== '',
  )
  return match
    ? { ...matchAnswer(match), ...tagAndRole(match.element), href: addressOf(match.element) }
    : { ok: false }
}

/** @typedef {NonNullable<ReturnType<typeof bestNamed>>} Match */

/** @param {Match} match */
const matchAnswer = ({ label, index, score }) => ({ ok: true, label: cut(label, 160), index, score })

/** @param {Match} match */
const controlAnswer = match => ({ ...matchAnswer(match), ...controlFacts(match.element) })
