/** Summaries of the page's form fields, and of those that the page would not accept. */
import { booleanOf, listOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import { askPageForList, bounded, type PageActions } from '../bridge'
import { copyText, numbered, pageText } from '../copies'
import formFields from '../page/formFields.page.js?raw'
import { pageCode } from '../pageScript'
import forms from './forms.page.js?raw'
import {
  CONTROL_TEXTS,
  copying,
  flagged,
  kindAndLabel,
  type Summary,
  sentences,
  spokenName,
  telling,
} from './summary'

const MOST_FIELDS = 30
const LONGEST_TEXT = 3500
const NO_ERRORS = 'No invalid browser form fields found.'

const call = pageCode(formFields, forms)

export const formSummaryActions = {
  browser_form_summary: getVoiceBrowserFormSummary,
  copy_browser_form_summary: copyVoiceBrowserFormSummary,
  browser_form_errors_summary: telling(readVoiceBrowserFormErrorsSummary),
  copy_browser_form_errors_summary: copying(readVoiceBrowserFormErrorsSummary),
} satisfies PageActions

async function getVoiceBrowserFormSummary(desktop: Desktop): Promise<Done> {
  const { front, items } = await readFields(desktop, 'listFields')
  const fields = items.map(field => ({
    ...bounded(field, CONTROL_TEXTS),
    required: field.required === true,
    disabled: field.disabled === true,
    readOnly: field.readOnly === true,
  }))
  const [requiredCount, readOnlyCount, disabledCount] = (['required', 'readOnly', 'disabled'] as const).map(
    state => fields.filter(field => field[state]).length,
  )
  const { label, type, role, tag } = fields[0]!
  const required = requiredCount ? ` ${requiredCount} required.` : ''
  return {
    message: `Found ${fields.length} browser form fields.${required} First field: ${spokenName(label, type, role, tag)}.`,
    observed: { ...front, count: fields.length, fields, requiredCount, readOnlyCount, disabledCount },
  }
}

async function copyVoiceBrowserFormSummary(desktop: Desktop): Promise<Done> {
  const { front, items } = await readFields(desktop, 'listFieldValues')
  const fields = items.map(field => ({
    ...bounded(field, CONTROL_TEXTS),
    value: field.redacted === true ? '[redacted]' : compactVoiceText(field.value, 160),
    redacted: field.redacted === true,
    checked: booleanOf(field.checked),
    disabled: field.disabled === true,
    readOnly: field.readOnly === true,
  }))
  const lines = fields.map(field => {
    const flags = flagged(field.disabled && 'disabled', field.readOnly && 'readonly')
    return `${kindAndLabel(field)} = ${field.value || '(empty)'}${flags}`
  })
  const count = fields.length
  const text = pageText(front, [`Form fields (${count} shown):`, ...numbered(lines)], LONGEST_TEXT)
  return copyText(desktop, text, `Copied ${count} browser form fields.`, { ...front, count, fields })
}

async function readFields(desktop: Desktop, pageFunction: string) {
  const { front, items } = await askPageForList(
    desktop,
    call(pageFunction),
    'Could not parse browser form fields.',
  )
  if (items.length === 0) fail('No browser form fields found.')
  return { front, items: items.slice(0, MOST_FIELDS) }
}

async function readVoiceBrowserFormErrorsSummary(desktop: Desktop): Promise<Summary> {
  const { front, items } = await askPageForList(
    desktop,
    call('listFieldErrors'),
    'Could not parse browser form errors.',
  )
  const fields = items.slice(0, MOST_FIELDS).map(field => ({
    ...bounded(field, { ...CONTROL_TEXTS, message: 160 }),
    flags: listOf(field.flags)
      .map(flag => compactVoiceText(flag, 40))
      .filter(Boolean)
      .slice(0, 8),
    required: field.required === true,
    empty: booleanOf(field.empty),
    readOnly: field.readOnly === true,
    redacted: field.redacted === true,
  }))
  const lines = fields.map(field => {
    const { message, required, empty, readOnly, redacted, flags } = field
    const states = flagged(
      required && 'required',
      empty && 'empty',
      readOnly && 'readonly',
      redacted && 'password redacted',
      ...flags,
    )
    return `${kindAndLabel(field)} - ${message || 'Invalid field'}${states}`
  })
  const [first] = fields.map(
    ({ label, message, type, tag }) => `First issue: ${spokenName(label, message, type, tag)}`,
  )
  return {
    text: pageText(front, ['Form validation:', ...(first ? numbered(lines) : [NO_ERRORS])], LONGEST_TEXT),
    observed: { ...front, count: fields.length, fields },
    ...(first
      ? sentences(fields.length, 'browser form validation issues', first)
      : { found: NO_ERRORS, copied: 'Copied browser form validation summary.' }),
  }
}
