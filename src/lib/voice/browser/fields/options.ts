/** Reading a field's options, choosing one by its words, and stepping to the next or the previous one. */
import { type Fields, listOf, numberOf, recordOf } from '../../../base/json/fields'
import { fail } from '../../actions/outcome'
import { cleanText, compactVoiceText } from '../../actions/words'
import type { PageAction, PageActions } from '../bridge'
import { FIELD_LIST, SENSITIVE_OR_PAYMENT_WORD, SENSITIVE_WORD } from '../wordLists'
import { fieldName, fieldScript, noFieldFocused, refuseWhen, sentence } from './askField'
import type { FieldRule } from './fieldRule'
import optionsCode from './options.page.js?raw'
import write from './write.page.js?raw'

const ask = fieldScript(write, optionsCode)

const KEPT_OPTIONS = 40
const SPOKEN_OPTIONS = 8

const FOCUSED: FieldRule = { label: 'short', typeAsWritten: true }
const NAMED: FieldRule = { set: 'dropdown', label: 'short', blockedBy: 'field' }

const getVoiceBrowserFocusedFieldOptions: PageAction = async desktop => {
  const { front, page, name, observed } = await ask(desktop, {
    run: ['readOptions'],
    rule: FOCUSED,
    unparsed: 'Could not parse focused browser field options.',
  })
  if (!page.active) return noFieldFocused(front)
  const field = name || `${observed.tag} ${observed.type || observed.role}`.trim() || 'focused field'
  const { spoken, ...found } = optionsIn(page)
  return {
    message: spoken
      ? `Focused browser field options for ${field}: ${spoken}.`
      : `Focused browser field has no readable options: ${field}.`,
    observed: { ...observed, active: true, ...found },
  }
}

const getVoiceBrowserNamedFieldOptions: PageAction = async (desktop, payload) => {
  const query = dropdownName(payload)
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser dropdown options need Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['readOptions'],
    rule: { ...NAMED, query, mustBe: 'enabled', codes: { none: 'no_safe_named_options_field' } },
    unparsed: 'Could not parse named browser field options.',
    refusal: code => `Could not read browser options ${query}: ${code}.`,
    noCode: 'no safe matching options',
  })
  const { spoken, ...found } = optionsIn(page)
  return { message: `Browser field options for ${name}: ${spoken}.`, observed: { ...observed, ...found } }
}

const setVoiceBrowserFocusedFieldOption: PageAction = async (desktop, payload) => {
  const requested = cleanText(payload.text, 160) || fail('Missing focused browser field option.')
  refuseWhen(SENSITIVE_WORD, requested, 'Sensitive field option needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['chooseOption', requested],
    rule: {
      ...FOCUSED,
      mustBe: 'writable',
      codes: {
        none: 'no_active_field',
        locked: 'field_not_editable',
        noOption: 'option_not_found',
        unwritable: 'active_element_not_supported',
      },
    },
    unparsed: 'Could not parse focused browser field option result.',
    refusal: (_, label) => `Could not set focused browser option${forLabel(label)}.`,
    noCode: 'unknown',
    refusalFacts: reason => ({ requested, reason }),
  })
  const choice = choiceIn(page)
  return {
    message: sentence('Set focused browser field', name, 'to', choice.selectedText || requested),
    observed: { ...observed, ...choice },
  }
}

const setVoiceBrowserNamedFieldOption: PageAction = async (desktop, payload) => {
  const query = dropdownName(payload)
  const requested = cleanText(payload.text, 160) || fail('Missing browser dropdown option.')
  refuseWhen(
    SENSITIVE_OR_PAYMENT_WORD,
    `${query} ${requested}`,
    'Sensitive browser dropdown needs Dozadur Irerod.',
  )
  const { page, name, observed } = await ask(desktop, {
    run: ['chooseOption', requested],
    rule: {
      ...NAMED,
      query,
      mustBe: 'writable',
      focusAfterwards: true,
      codes: {
        none: 'no_safe_named_option_field',
        noOption: 'named_option_not_found',
        unwritable: 'option_field_not_editable',
      },
    },
    unparsed: 'Could not parse named browser dropdown option result.',
    refusal: code => `Could not set browser option ${query}: ${code}.`,
    noCode: 'no safe matching option',
    refusalFacts: (_, label) => ({ label, requested }),
  })
  const choice = choiceIn(page)
  return {
    message: `Set browser option ${name} to ${choice.selectedText || requested}.`,
    observed: { ...observed, ...choice },
  }
}

const stepVoiceBrowserFocusedFieldOption: PageAction = async (desktop, payload) => {
  const direction = directionOf(payload)
  const { page, name, observed } = await ask(desktop, {
    run: ['stepOption', direction],
    rule: {
      ...FOCUSED,
      mustBe: 'writable',
      blockedBy: 'field',
      codes: {
        none: 'no_active_option_step_field',
        locked: 'field_not_editable',
        unsafe: 'focused_option_step_unsafe',
        unsupported: 'focused_option_step_target_unsupported',
        boundary: 'focused_option_step_boundary',
      },
    },
    unparsed: 'Could not parse focused browser field option step result.',
    refusal: (code, label) => `Could not step focused browser option${forLabel(label)}: ${code}.`,
    noCode: 'unsupported option field',
  })
  const step = stepIn(page)
  return {
    message: `Selected ${direction} focused browser option${forLabel(name)}: ${step.selectedText}.`,
    observed: { ...observed, direction, ...step },
  }
}

const stepVoiceBrowserNamedFieldOption: PageAction = async (desktop, payload) => {
  const [query, direction] = [dropdownName(payload), directionOf(payload)]
  refuseWhen(FIELD_LIST, query, 'Sensitive browser dropdown option step needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['stepOption', direction],
    rule: {
      ...NAMED,
      query,
      set: 'dropdownOrList',
      mustBe: 'writable',
      blockedMatchRefuses: true,
      focusAfterwards: true,
      codes: {
        none: 'no_safe_named_option_step_field',
        unsafe: 'named_option_step_unsafe',
        unsupported: 'named_option_step_target_unsupported',
        boundary: 'named_option_step_boundary',
      },
    },
    unparsed: 'Could not parse named browser dropdown option step result.',
    refusal: code => `Could not step browser option ${query}: ${code}.`,
    noCode: 'no safe matching option field',
  })
  const step = stepIn(page)
  return {
    message: `Selected ${direction} browser option ${name}: ${step.selectedText}.`,
    observed: { ...observed, direction, ...step },
  }
}

export const optionActions = {
  browser_focused_field_options: getVoiceBrowserFocusedFieldOptions,
  browser_named_field_options: getVoiceBrowserNamedFieldOptions,
  set_browser_focused_field_option: setVoiceBrowserFocusedFieldOption,
  set_browser_named_field_option: setVoiceBrowserNamedFieldOption,
  step_browser_focused_field_option: stepVoiceBrowserFocusedFieldOption,
  step_browser_named_field_option: stepVoiceBrowserNamedFieldOption,
} satisfies PageActions

const dropdownName = ({ query }: Fields) => fieldName(query, 'Missing browser dropdown name.')

const directionOf = ({ direction }: Fields) => (direction === 'previous' ? 'previous' : 'next')

const forLabel = (label: string) => label && ` for ${label}`

function optionsIn(page: Fields) {
  const options = listOf(page.options)
    .map(recordOf)
    .map(({ text, selected, disabled }) => ({
      text: compactVoiceText(text, 120),
      selected: selected === true,
      disabled: disabled === true,
    }))
    .filter(({ text }) => text)
    .slice(0, KEPT_OPTIONS)
  const spoken = options
    .slice(0, SPOKEN_OPTIONS)
    .map(
      ({ text, selected, disabled }) => `${text}${selected ? ' selected' : ''}${disabled ? ' disabled' : ''}`,
    )
  if (options.length > SPOKEN_OPTIONS) spoken.push(`and ${options.length - SPOKEN_OPTIONS} more`)
  return { spoken: spoken.join(', '), count: options.length, options }
}

const choiceIn = (page: Fields) => ({
  selectedText: compactVoiceText(page.selectedText, 120),
  optionCount: numberOf(page.optionCount) || null,
})

const stepIn = (page: Fields) => ({
  ...choiceIn(page),
  optionIndex: numberOf(page.optionIndex) || null,
  valueLength: numberOf(page.valueLength) ?? 0,
})
