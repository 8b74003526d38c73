/** Telling what a field holds and whether it is valid, and copying its value. */
import { booleanOf, type Fields, listOf, numberOf, textOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { compactVoiceText } from '../../actions/words'
import type { PageAction, PageActions } from '../bridge'
import { SENSITIVE_OR_PAYMENT_WORD } from '../wordLists'
import {
  type FieldAnswer,
  fieldName,
  fieldScript,
  flagsIn,
  noFieldFocused,
  numbersIn,
  refuseWhen,
  sentence,
} from './askField'
import reading from './reading.page.js?raw'

const ask = fieldScript(reading)

const getVoiceBrowserFocusedFieldStatus: PageAction = async desktop => {
  const { front, page, name, observed } = await ask(desktop, {
    run: ['readFocusedStatus'],
    rule: { typeAsWritten: true },
    unparsed: 'Could not parse focused browser field status.',
  })
  if (!page.active) return noFieldFocused(front)
  return {
    message: page.isField
      ? `Focused browser field: ${name || kindOf(observed) || 'unnamed field'}.`
      : `Focused browser element: ${name || observed.tag || 'unnamed element'}.`,
    observed: {
      ...observed,
      ...flagsIn(page, 'active', 'isField'),
      ...statusIn(page),
      ...numbersIn(page, 'selectionStart', 'selectionEnd'),
    },
  }
}

const getVoiceBrowserNamedFieldStatus: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser field status needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['readNamedStatus'],
    rule: { query, set: 'status', blockedBy: 'field', codes: { none: 'no_safe_named_field_status' } },
    unparsed: 'Could not parse named browser field status.',
    refusal: code => `Could not read browser field ${query}: ${code}.`,
    noCode: 'no safe matching field',
  })
  const status = statusIn(page)
  return {
    message: `Browser field ${name}: ${status.valuePreview || 'empty'}.`,
    observed: { ...observed, ...status, checked: booleanOf(page.checked) },
  }
}

const copyVoiceBrowserFocusedFieldValue: PageAction = async desktop => {
  const answer = await ask(desktop, {
    run: ['readValue'],
    rule: {
      blockedBy: 'field',
      codes: {
        none: 'no_focused_field_value',
        unsafe: 'focused_field_value_unsafe',
        sensitive: 'sensitive_focused_field_value',
      },
    },
    unparsed: 'Could not parse focused browser field value.',
    refusal: code => `Could not copy focused browser field value: ${code}.`,
    noCode: 'no safe focused field',
  })
  return {
    message: sentence('Copied focused browser field', answer.name, 'value to clipboard'),
    observed: { ...(await copyValue(desktop, answer)), ...flagsIn(answer.page, 'readOnly') },
  }
}

const copyVoiceBrowserNamedFieldValue: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser field copy needs Dozadur Irerod.')
  const answer = await ask(desktop, {
    run: ['readValue'],
    rule: {
      query,
      set: 'value',
      mustBe: 'enabled',
      blockedBy: 'field',
      codes: { none: 'no_safe_named_field_value', sensitive: 'sensitive_named_field_value' },
    },
    unparsed: 'Could not parse named browser field value.',
    refusal: code => `Could not copy browser field ${query}: ${code}.`,
    noCode: 'no safe matching value',
  })
  return {
    message: `Copied browser field ${answer.name} value to clipboard.`,
    observed: await copyValue(desktop, answer),
  }
}

const getVoiceBrowserFocusedFieldValidation: PageAction = async desktop => {
  const { front, page, name, observed } = await ask(desktop, {
    run: ['readValidity'],
    rule: { label: 'short', typeAsWritten: true },
    unparsed: 'Could not parse focused browser field validation.',
  })
  if (!page.active) return noFieldFocused(front)
  const [field, validity] = [name || kindOf(observed) || 'focused field', validityIn(page)]
  const verdict = validity.valid
    ? `Focused browser field is valid: ${field}.`
    : `Focused browser field issue: ${field}${validity.message && ` - ${validity.message}`}.`
  return {
    message: page.isField ? verdict : `Focused browser element is not a form field: ${field}.`,
    observed: { ...observed, ...flagsIn(page, 'active', 'isField', 'redacted'), ...validity },
  }
}

const getVoiceBrowserNamedFieldValidation: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser field validation needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['readValidity'],
    rule: {
      query,
      set: 'namedValidation',
      blockedBy: 'field',
      codes: { none: 'no_safe_named_validation_field' },
    },
    unparsed: 'Could not parse named browser field validation.',
    refusal: code => `Could not read browser field validation ${query}: ${code}.`,
    noCode: 'no safe matching field',
  })
  const validity = validityIn(page)
  return {
    message: validity.valid
      ? `Browser field is valid: ${name}.`
      : `Browser field issue: ${name}${validity.message && ` - ${validity.message}`}.`,
    observed: { ...observed, ...validity },
  }
}

export const fieldReadingActions = {
  browser_focused_field_status: getVoiceBrowserFocusedFieldStatus,
  browser_named_field_status: getVoiceBrowserNamedFieldStatus,
  copy_browser_focused_field_value: copyVoiceBrowserFocusedFieldValue,
  copy_browser_named_field_value: copyVoiceBrowserNamedFieldValue,
  browser_focused_field_validation: getVoiceBrowserFocusedFieldValidation,
  browser_named_field_validation: getVoiceBrowserNamedFieldValidation,
} satisfies PageActions

/** An empty value is copied too. */
async function copyValue({ clipboard }: Desktop, { page, observed }: FieldAnswer) {
  const value = textOf(page.value)
  await clipboard.writeText(value)
  return { ...observed, valueLength: numberOf(page.valueLength) ?? value.length, ...flagsIn(page, 'empty') }
}

const kindOf = ({ tag, type }: FieldAnswer['observed']) => `${tag} ${type}`.trim()

const statusIn = (page: Fields) => ({
  valuePreview: page.redacted ? '[redacted]' : compactVoiceText(page.value, 160),
  ...numbersIn(page, 'valueLength'),
  ...flagsIn(page, 'redacted', 'disabled', 'readOnly'),
})

const validityIn = (page: Fields) => ({
  valid: page.valid === true,
  message: compactVoiceText(page.message, 180),
  flags: listOf(page.flags)
    .map(flag => compactVoiceText(flag, 40))
    .filter(Boolean)
    .slice(0, 8),
  empty: booleanOf(page.empty),
  ...flagsIn(page, 'required', 'disabled', 'readOnly'),
})
