/** The button or link that has the focus. */
import {
  declaredAddress,
  isButton,
  isLink,
  isSafeButton,
  leadsNowhere,
  linkAddress,
  press,
  submitsOrResets,
} from '../page/controls.page.js'
import { attribute, hasAria, isDisabled, tagOf, typeOf } from '../page/elements.page.js'
import { FIELD_LIST } from '../wordLists'
import { belongsTo, withField } from './field.page.js'

/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule */
export const readControl = rule =>
  withField(rule, (control, label) => {
    const kind = isLink(control) ? 'link' : isButton(control) ? 'button' : 'control'
    const href = kind === 'link' ? linkAddress(control) : ''
    const unsafe = FIELD_LIST.test(label) || !(kind === 'button' ? isSafeButton(control) : href)
    return {
      safe: belongsTo(control, 'control') && !unsafe,
      unsafe,
      kind,
      href,
      disabled: isDisabled(control),
      expanded: attribute(control, 'aria-expanded'),
      pressed: attribute(control, 'aria-pressed'),
      current: attribute(control, 'aria-current'),
    }
  })

/** @param {FieldRule} rule */
export const readLink = rule =>
  withField(rule, link => {
    if (hasAria(link, 'disabled')) return 'unsafe'
    const href = declaredAddress(link)
    if (href) return { href }
    const written = attribute(link, 'href') || (tagOf(link) !== 'a' && attribute(link, 'data-href'))
    return written ? faultOfAddress(written) : 'unsafe'
  })

/** A link is followed without a click, and nothing that could submit a form is pressed. @param {FieldRule} rule */
export const activateControl = rule =>
  withField(rule, control => {
    if (control.matches('button, input') && typeOf(control) !== 'button') return 'active_control_is_submit'
    if (control.matches('form [role="button" i]')) return 'active_role_button_in_form'
    if (isLink(control) && (control.href || attribute(control, 'href'))) {
      const href = linkAddress(control)
      if (!href) return faultOfAddress(attribute(control, 'href'))
      if (leadsNowhere(control)) return 'unsupported'
      location.href = href
      return { activatedAs: 'link', href }
    }
    if (!isButton(control)) return 'unsupported'
    if (submitsOrResets(control)) return 'active_control_is_submit'
    if (!control.click) return 'control_not_clickable'
    press(control)
    return { activatedAs: 'button' }
  })

/** Why the text is no web address. @param {string} written */
function faultOfAddress(written) {
  try {
    new URL(written, document.baseURI)
    return 'protocol'
  } catch {
    return 'invalid'
  }
}
