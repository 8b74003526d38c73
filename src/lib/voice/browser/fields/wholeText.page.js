/** Sets and clears all that a field holds. */
import { clean, isDisabled, normalized, tagOf } from '../page/elements.page.js'
import { caretOf, contentOf, hasValue, withField } from './field.page.js'
import { isRegion, rangeOver, typeOver } from './region.page.js'
import { announceChange, NOT_TAKEN, writeOption, writeValue } from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */

/** @param {FieldRule} rule @param {string} text */
export const setText = (rule, text) =>
  withField(rule, field => {
    const refusal = tagOf(field) === 'select' ? chooseByText(field, text) : writeText(field, text)
    if (refusal) return refusal
    return { valueLength: text.length, ...caretOf(field) }
  })

/** @param {FieldRule} rule */
export const clearText = rule =>
  withField(rule, field => {
    const [previous, focused] = [contentOf(field), /** @type {AnyElement | null} */ (document.activeElement)]
    if (tagOf(field) === 'select') {
      field.selectedIndex = [...field.options].findIndex(({ value, text }) => !clean(value) || !clean(text))
      announceChange(field)
    } else {
      const refusal = writeText(field, '')
      if (refusal) return refusal
      if (rule.query && hasValue(field)) field.removeAttribute('aria-activedescendant')
      // A region had to take it for a moment.
      if (focused !== document.activeElement) {
        field.blur()
        focused?.focus()
      }
    }
    return { previousValueLength: previous.length, ...caretOf(field) }
  })

/** Answers why it couldn't. @param {AnyElement} list @param {string} text */
function chooseByText(list, text) {
  const [wanted, options] = [normalized(text), [...list.options].filter(option => !isDisabled(option))]
  const option =
    options.find(option => normalized(option.text) === wanted) ??
    options.find(option => normalized(option.value) === wanted) ??
    options.find(option => normalized(option.text).includes(wanted))
  if (!option) return 'select_option_not_found'
  writeOption(list, option)
  announceChange(list)
  return ''
}

/** Answers why it couldn't. @param {AnyElement} field @param {string} text */
function writeText(field, text) {
  if (isRegion(field)) {
    typeOver(field, rangeOver(field), { data: text, inputType: 'deleteContentBackward' })
    return ''
  }
  if (!hasValue(field)) return 'field_not_editable'
  if (!writeValue(field, text)) return NOT_TAKEN
  if (typeof field.selectionStart === 'number') field.setSelectionRange(text.length, text.length)
  announceChange(field)
  return ''
}
