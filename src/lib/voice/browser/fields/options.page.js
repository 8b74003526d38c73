/** The options of a drop-down list, an input with suggestions, a combo box or a list box: read, chosen and stepped through. */
import { press, withoutSending } from '../page/controls.page.js'
import {
  all,
  attribute,
  clean,
  cut,
  distinctBy,
  hasAria,
  isDisabled,
  normalized,
  shownText,
  tagOf,
} from '../page/elements.page.js'
import { isReachable } from '../page/reach.page.js'
import { CONTROL_LIST } from '../wordLists'
import { hasValue, withField } from './field.page.js'
import { lookLater, NOT_TAKEN } from './look.page.js'
import {
  announceAndLook,
  announceChange,
  bestOption,
  codeOf,
  lookAtValue,
  writeOption,
  writeValue,
} from './write.page.js'

/** @import { AnyElement } from '../page/elements.page.js' */
/** @import { FieldRule } from './fieldRule' */
/** @typedef {{ node: AnyElement, text: string, value: string }} Option */

/** @param {FieldRule} rule */
export const readOptions = rule =>
  withField(
    rule,
    field => ({
      options: distinctBy(optionsOf(field), ({ text }) => normalized(text))
        .slice(0, 60)
        .map(({ node, text }) => ({
          text: cut(text, 240),
          selected: isOptionSelected(node),
          disabled: isDisabled(node),
        })),
    }),
    field => optionsOf(field).length > 0,
  )

/** @param {FieldRule} rule @param {string} text */
export const chooseOption = (rule, text) =>
  withField(
    rule,
    field => {
      const options = enabledOptionsOf(field)
      const chosen = bestOption(options, text, ({ text, value }) => [normalized(text), codeOf(value)])
      if (!chosen || isRisky(chosen)) return 'noOption'
      if (!hasValue(field)) return 'unwritable'
      const before = field.value
      if (!showOption(field, chosen)) return NOT_TAKEN
      if (rule.query && tagOf(field) !== 'select') pointAt(field, chosen)
      const written = field.value
      announceChange(field)
      // After a press the page may leave another text, or none.
      if (pressDrawn(field, chosen))
        lookLater(field, now => !before || before === written || now.value !== before)
      else lookAtValue(field, before, written)
      return { selectedText: cut(chosen.text, 240), optionCount: options.length }
    },
    field => enabledOptionsOf(field).length > 0,
  )

/** Never wraps around. In a combo box it only moves: there, a press may send, open or delete. @param {FieldRule} rule @param {'next' | 'previous'} direction */
export const stepOption = (rule, direction) =>
  withField(
    rule,
    field => {
      const options = enabledOptionsOf(field, isListBox(field))
      if (options.length === 0) return 'unsupported'
      const current = placeOfCurrent(field, options)
      const index = direction === 'next' ? current + 1 : (current < 0 ? options.length : current) - 1
      const chosen = options[index]
      if (!chosen) return 'boundary'
      if (isListBox(field) ? isRisky(chosen) : !hasValue(field)) return 'unsupported'
      const before = field.value
      if (hasValue(field) && !showOption(field, chosen)) return NOT_TAKEN

      if (isListBox(field)) pressDrawn(field, chosen)
      const isMultiple = hasAria(field, 'multiselectable')
      for (const { node } of isMultiple ? [chosen] : options) {
        node.setAttribute('aria-selected', String(node === chosen.node))
        if ('selected' in node) node.selected = node === chosen.node
      }
      pointAt(field, chosen)
      if (hasValue(field)) announceAndLook(field, before)
      else announceChange(field)
      return {
        selectedText: cut(chosen.text, 240),
        optionCount: options.length,
        optionIndex: index + 1,
        valueLength: chosen.value.length,
      }
    },
    field => enabledOptionsOf(field, isListBox(field)).length > 0,
  )

/** The marks that a step left would outlast the next choice in a list, and the next text among suggestions. @param {AnyElement} node */
const isOptionSelected = node =>
  !node.closest('datalist') &&
  (node.selected === true || (hasAria(node, 'selected') && !node.closest('select')))

/** @param {AnyElement} field */
const isListBox = field => field.matches('[role="listbox" i]')

/** An option that two sources lead to is listed twice. @param {AnyElement} field @returns {Option[]} */
function optionsOf(field, withDescendants = false) {
  const named = (/** @type {string} */ name) =>
    /** @type {AnyElement | null} */ (document.getElementById(attribute(field, name)))
  const containers = [withDescendants ? field : null, named('aria-controls'), named('aria-owns')]
  return [
    ...(tagOf(field) === 'select' ? field.options : []),
    ...(named('list')?.options ?? []),
    ...containers.flatMap(container => (container ? all('option, [role="option"]', container) : [])),
  ]
    .map(node => {
      const value = hasValue(node) ? clean(node.value) : ''
      const text = shownText(node) || clean(node.label) || value
      return { node, text, value: value || text }
    })
    .filter(({ text }) => text)
}

/** @param {AnyElement} field */
const enabledOptionsOf = (field, withDescendants = false) =>
  optionsOf(field, withDescendants).filter(({ node }) => !isDisabled(node))

/** The page draws this option: it is chosen only by a press, which may do anything. @param {Option} option */
const isDrawn = ({ node }) => node.matches('[role="option"]')

/** @param {Option} option */
const isRisky = option => isDrawn(option) && CONTROL_LIST.test(option.text)

/** @param {Option} option */
const namesOf = ({ text, value }) => [normalized(text), normalized(value)]

/** -1 when there is no current option. @param {AnyElement} field @param {Option[]} options */
function placeOfCurrent(field, options) {
  const content = normalized(hasValue(field) ? field.value : field.textContent)
  const places = [
    options.findIndex(({ node }) => node.id !== '' && node.id === attribute(field, 'aria-activedescendant')),
    options.findIndex(({ node }) => isOptionSelected(node)),
    options.findIndex(option => namesOf(option).includes(content)),
  ]
  return places.find(index => index >= 0) ?? -1
}

/** False when the field can't hold the value. @param {AnyElement} field @param {Option} option */
function showOption(field, { node, value }) {
  if (tagOf(field) !== 'select') return writeValue(field, value)
  writeOption(field, node)
  return true
}

/** @param {AnyElement} field @param {Option} option */
function pointAt(field, { node }) {
  if (node.id) field.setAttribute('aria-activedescendant', node.id)
}

/**
 * Whether it was pressed. The new text may have made the page draw its list anew. In a list of several choices, a press
 * on one of them would take it back.
 * @param {AnyElement} field @param {Option} option
 */
function pressDrawn(field, option) {
  const drawn = option.node.isConnected
    ? option
    : optionsOf(field, isListBox(field)).find(({ text }) => text === option.text)
  if (!drawn || !isDrawn(drawn) || !isReachable(drawn.node)) return false
  const { node } = drawn
  const isTaken = hasAria(node, 'selected') && node.closest('[aria-multiselectable="true"]')
  const isLink = node.closest('a[href]') || node.querySelector('a[href]')
  if (isTaken || isLink) return false
  withoutSending(node, () => press(node))
  return true
}
