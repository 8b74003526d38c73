/** Sets and clears all that a field holds. */
import { clean, isDisabled, normalized, tagOf } from '../page/elements.page.js'
import { caretOf, contentOf, hasValue, withField } from './field.page.js'
import { NOT_TAKEN } from './look.page.js'
import { isRegion, rangeOver, typeOver } from './region.page.js'
import { announceAndLook, bestOption, codeOf, writeOption, writeValue } from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule @param {string} text */
export const setText = (rule, text) =>
  withField(
    rule,
    field => {
      const refusal = tagOf(field) === 'select' ? chooseByText(field, text) : writeText(field, text)
      if (refusal) return refusal
      return { valueLength: text.length, ...caretOf(field) }
    },
    // A button that opens a drawn list takes no text, and the native list behind it does.
    field => hasValue(field) || isRegion(field),
  )

/** @param {FieldRule} rule */
export const clearText = rule =>
  withField(rule, field => {
    const [previous, focused] = [contentOf(field), /** @type {AnyElement | null} */ (document.activeElement)]
    if (tagOf(field) === 'select') {
      const before = field.value
      field.selectedIndex = [...field.options].findIndex(({ value, text }) => !clean(value) || !clean(text))
      announceAndLook(field, before)
    } else {
      const refusal = writeText(field, '')
      if (refusal) return refusal
      if (rule.query && hasValue(field)) field.removeAttribute('aria-activedescendant')
      // Writing may have moved the focus to the field.
      if (focused !== document.activeElement) {
        field.blur()
        focused?.focus()
      }
    }
    return { previousValueLength: previous.length, ...caretOf(field) }
  })

/** Returns why it couldn't. @param {AnyElement} list @param {string} text */
function chooseByText(list, text) {
  const options = [...list.options].filter(option => !isDisabled(option))
  const option =
    options.find(option => normalized(option.text) === normalized(text)) ??
    options.find(option => codeOf(option.value) === normalized(text)) ??
    bestOption(options, text, option => [normalized(option.text)])
  if (!option) return 'select_option_not_found'
  const before = list.value
  writeOption(list, option)
  announceAndLook(list, before)
  return ''
}

/** Returns why it couldn't. @param {AnyElement} field @param {string} text */
function writeText(field, text) {
  if (isRegion(field)) {
    typeOver(field, rangeOver(field), { data: text, inputType: 'deleteContentBackward' })
    return ''
  }
  if (!hasValue(field)) return 'field_not_editable'
  const before = field.value
  if (!writeValue(field, text)) return NOT_TAKEN
  if (typeof field.selectionStart === 'number') field.setSelectionRange(text.length, text.length)
  announceAndLook(field, before)
  return ''
}
