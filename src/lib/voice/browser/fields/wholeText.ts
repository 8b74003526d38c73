/** Setting and clearing all that a field holds. In a drop-down list, the text names an option. */
import { numberOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import type { PageAction, PageActions } from '../bridge'
import { FIELD_LIST, SENSITIVE_WORD } from '../wordLists'
import {
  type FieldRequest,
  fieldName,
  fieldScript,
  fieldText,
  numbersIn,
  refuseWhen,
  sentence,
} from './askField'
import type { FieldRule } from './fieldRule'
import wholeText from './wholeText.page.js?raw'
import write from './write.page.js?raw'

const ask = fieldScript(write, wholeText)

const FOCUSED: FieldRule = {
  set: 'editable',
  mustBe: 'writable',
  typeAsWritten: true,
  codes: {
    none: 'no_active_field',
    unsupported: 'active_element_not_supported',
    locked: 'field_not_editable',
  },
}
export const NAMED_EDITABLE: FieldRule = {
  set: 'editable',
  label: 'short',
  mustBe: 'writable',
  blockedBy: 'field',
}

const setVoiceBrowserFocusedFieldText: PageAction = async (desktop, payload) => {
  const text = fieldText(payload.text, 'Missing focused browser field text.')
  refuseWhen(SENSITIVE_WORD, text, 'Sensitive field text needs Dozadur Irerod.')
  const { name, observed } = await fillField(desktop, text, {
    rule: FOCUSED,
    unparsed: 'Could not parse focused browser field set result.',
    refusal: code => `Could not set focused browser field: ${code}.`,
    refusalFacts: () => ({}),
  })
  return { message: sentence('Set focused browser field', name), observed }
}

const setVoiceBrowserNamedFieldText: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  const text = fieldText(payload.text, 'Missing browser field text.')
  refuseWhen(SENSITIVE_WORD, `${query} ${text}`, 'Sensitive browser field text needs Dozadur Irerod.')
  const { name, observed } = await fillField(desktop, text, {
    rule: { ...NAMED_EDITABLE, query, focusAfterwards: true, codes: { none: 'no_safe_named_field' } },
    unparsed: 'Could not parse named browser field set result.',
    refusal: code => `Could not set browser field ${query}: ${code}.`,
    noCode: 'no safe matching field',
  })
  return { message: `Set browser field ${name}.`, observed }
}

const clearVoiceBrowserFocusedField: PageAction = async desktop => {
  const { name, observed } = await clearField(desktop, {
    rule: FOCUSED,
    unparsed: 'Could not parse focused browser field clear result.',
    refusal: code => `Could not clear focused browser field: ${code}.`,
    refusalFacts: () => ({}),
  })
  return { message: sentence('Cleared focused browser field', name), observed }
}

const clearVoiceBrowserNamedField: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  refuseWhen(FIELD_LIST, query, 'Sensitive browser field clear needs Dozadur Irerod.')
  const { name, observed } = await clearField(desktop, {
    rule: { ...NAMED_EDITABLE, query, codes: { none: 'no_safe_named_clear_field' } },
    unparsed: 'Could not parse named browser field clear result.',
    refusal: code => `Could not clear browser field ${query}: ${code}.`,
    noCode: 'no safe matching field',
  })
  return { message: `Cleared browser field ${name}.`, observed }
}

export const wholeTextActions = {
  set_browser_focused_field_text: setVoiceBrowserFocusedFieldText,
  set_browser_named_field_text: setVoiceBrowserNamedFieldText,
  clear_browser_focused_field: clearVoiceBrowserFocusedField,
  clear_browser_named_field: clearVoiceBrowserNamedField,
} satisfies PageActions

export async function fillField(desktop: Desktop, text: string, request: Omit<FieldRequest, 'run'>) {
  const { page, name, observed } = await ask(desktop, { ...request, run: ['setText', text] })
  const valueLength = numberOf(page.valueLength) ?? text.length
  return {
    name,
    observed: { ...observed, valueLength, ...numbersIn(page, 'selectionStart', 'selectionEnd') },
  }
}

async function clearField(desktop: Desktop, request: Omit<FieldRequest, 'run'>) {
  const { page, name, observed } = await ask(desktop, { ...request, run: ['clearText'] })
  return {
    name,
    observed: { ...observed, ...numbersIn(page, 'previousValueLength', 'selectionStart', 'selectionEnd') },
  }
}
