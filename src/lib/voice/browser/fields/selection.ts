/** Telling and copying what is selected in a field, selecting its text, and moving its caret. */
import { type Fields, numberOf, textOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import type { PageAction, PageActions } from '../bridge'
import { FIELD_LIST, SENSITIVE_OR_PAYMENT_WORD, SENSITIVE_TEXT } from '../wordLists'
import { fieldName, fieldScript, flagsIn, numbersIn, oneOf, refuseWhen, sentence } from './askField'
import type { FieldRule } from './fieldRule'
import selection from './selection.page.js?raw'

const ask = fieldScript(selection)

const TEXT_FIELD: FieldRule = { set: 'text', mustBe: 'enabled', blockedBy: 'field' }
const EDGES = ['start', 'end']
const EXTENT = ['selectionStart', 'selectionEnd', 'valueLength']

const NAMED_READING_CODES = {
  copy: {
    none: 'no_safe_named_selection_copy_field',
    empty: 'no_named_field_selection_to_copy',
    unsupported: 'named_field_selection_copy_target_unsupported',
    sensitive: 'sensitive_named_field_selection',
  },
  status: {
    none: 'no_safe_named_selection_status_field',
    empty: 'no_named_field_selection_to_read',
    unsupported: 'named_field_selection_status_target_unsupported',
    sensitive: 'sensitive_named_field_selection_status',
  },
}

const copyVoiceBrowserFocusedFieldSelection: PageAction = async desktop => {
  const { page, name, observed } = await ask(desktop, {
    run: ['readSelection', true],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_selection_copy_field',
        unsupported: 'focused_field_selection_copy_target_unsupported',
        unsafe: 'focused_field_selection_copy_unsafe',
        empty: 'no_focused_field_selection_to_copy',
        sensitive: 'sensitive_focused_field_selection',
      },
    },
    unparsed: 'Could not parse focused browser field selection copy.',
    refusal: code => `Could not copy focused browser field selection: ${code}.`,
    noCode: 'no safe focused selection',
  })
  const text = textOf(page.selectedText)
  await desktop.clipboard.writeText(text)
  return {
    message: sentence('Copied focused browser field', name, 'selection to clipboard'),
    observed: { ...observed, ...selectionIn(page, text) },
  }
}

const getVoiceBrowserFocusedFieldSelectionStatus: PageAction = async desktop => {
  const { page, name, observed } = await ask(desktop, {
    run: ['readSelection', false],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_selection_status_field',
        unsupported: 'focused_field_selection_status_target_unsupported',
        unsafe: 'focused_field_selection_status_unsafe',
        empty: 'no_focused_field_selection_to_read',
        sensitive: 'sensitive_focused_field_selection_status',
      },
    },
    unparsed: 'Could not parse focused browser field selection status.',
    refusal: code => `Could not read focused browser field selection: ${code}.`,
    noCode: 'no safe focused selection',
  })
  const selectedPreview = compactVoiceText(page.selectedPreview, 160)
  const selected = { ...observed, selectedPreview, ...selectionIn(page, selectedPreview) }
  return { message: sentence('Focused browser field', name, inWords(selected)), observed: selected }
}

const copyVoiceBrowserNamedFieldSelection: PageAction = async (desktop, { query }) => {
  const { name, selectedText, observed } = await inspectVoiceBrowserNamedFieldSelection(
    desktop,
    query,
    'copy',
  )
  await desktop.clipboard.writeText(selectedText)
  return { message: `Copied browser field ${name} selection to clipboard.`, observed }
}

const getVoiceBrowserNamedFieldSelectionStatus: PageAction = async (desktop, { query }) => {
  const { name, observed } = await inspectVoiceBrowserNamedFieldSelection(desktop, query, 'status')
  return { message: `Browser field ${name} ${inWords(observed)}.`, observed }
}

const selectVoiceBrowserFocusedFieldText: PageAction = async (desktop, payload) => {
  const target = oneOf(
    ['all', ...EDGES],
    payload.target || 'all',
    'Unsupported focused browser field selection.',
  )
  const { page, name, observed } = await ask(desktop, {
    run: ['selectText', target],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_selection_field',
        unsupported: 'focused_field_selection_target_unsupported',
        unsafe: 'focused_field_selection_unsafe',
      },
    },
    unparsed: 'Could not parse focused browser field selection result.',
    refusal: code => `Could not select focused browser field text: ${code}.`,
  })
  return {
    message: sentence('Selected focused browser field', name, 'text'),
    observed: { ...observed, target, ...numbersIn(page, ...EXTENT) },
  }
}

const selectVoiceBrowserNamedFieldText: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  const target = oneOf(['all'], payload.target || 'all', 'Unsupported named browser field selection.')
  refuseWhen(FIELD_LIST, query, 'Sensitive browser field selection needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['selectText', target],
    rule: {
      ...TEXT_FIELD,
      query,
      codes: {
        none: 'no_safe_named_selection_field',
        unsupported: 'named_field_selection_target_unsupported',
      },
    },
    unparsed: 'Could not parse named browser field selection result.',
    refusal: code => `Could not select browser field ${query}: ${code}.`,
  })
  return {
    message: `Selected browser field ${name} text.`,
    observed: { ...observed, target, ...numbersIn(page, ...EXTENT) },
  }
}

const moveVoiceBrowserFocusedFieldCursor: PageAction = async (desktop, payload) => {
  const target = oneOf(EDGES, payload.target, 'Unsupported focused browser field cursor target.')
  const { page, name, observed } = await ask(desktop, {
    run: ['moveCaret', target],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_cursor_field',
        unsupported: 'focused_field_cursor_target_unsupported',
        unsafe: 'focused_field_cursor_unsafe',
      },
    },
    unparsed: 'Could not parse focused browser field cursor result.',
    refusal: code => `Could not move focused browser field cursor: ${code}.`,
  })
  return {
    message: sentence('Moved focused browser field', name, 'cursor to', target),
    observed: { ...observed, target, ...numbersIn(page, 'cursorPosition', 'valueLength') },
  }
}

const moveVoiceBrowserNamedFieldCursor: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  const target = oneOf(EDGES, payload.target, 'Unsupported named browser field cursor target.')
  refuseWhen(FIELD_LIST, query, 'Sensitive browser field cursor movement needs Dozadur Irerod.')
  const { page, name, observed } = await ask(desktop, {
    run: ['moveCaret', target],
    rule: {
      ...TEXT_FIELD,
      query,
      codes: { none: 'no_safe_named_cursor_field', unsupported: 'named_field_cursor_target_unsupported' },
    },
    unparsed: 'Could not parse named browser field cursor result.',
    refusal: code => `Could not move browser field ${query} cursor: ${code}.`,
  })
  return {
    message: `Moved browser field ${name} cursor to ${target}.`,
    observed: { ...observed, target, ...numbersIn(page, 'cursorPosition', 'valueLength') },
  }
}

export const selectionActions = {
  copy_browser_focused_field_selection: copyVoiceBrowserFocusedFieldSelection,
  browser_focused_field_selection_status: getVoiceBrowserFocusedFieldSelectionStatus,
  copy_browser_named_field_selection: copyVoiceBrowserNamedFieldSelection,
  browser_named_field_selection_status: getVoiceBrowserNamedFieldSelectionStatus,
  select_browser_focused_field_text: selectVoiceBrowserFocusedFieldText,
  select_browser_named_field_text: selectVoiceBrowserNamedFieldText,
  move_browser_focused_field_cursor: moveVoiceBrowserFocusedFieldCursor,
  move_browser_named_field_cursor: moveVoiceBrowserNamedFieldCursor,
} satisfies PageActions

async function inspectVoiceBrowserNamedFieldSelection(
  desktop: Desktop,
  spoken: unknown,
  mode: 'copy' | 'status',
) {
  const [query, codes] = [fieldName(spoken), NAMED_READING_CODES[mode]]
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser field selection needs Dozadur Irerod.')
  const refusal = (code: string) => `Could not inspect browser field ${query} selection: ${code}.`
  const { page, name, observed } = await ask(desktop, {
    run: ['readSelection', true],
    rule: { ...TEXT_FIELD, query, codes },
    unparsed: 'Could not parse named browser field selection result.',
    refusal,
    noCode: 'no safe selection',
  })
  // The page has tested it already, but a page can tamper with the script that runs in it.
  const selectedText = textOf(page.selectedText)
  if (!selectedText || SENSITIVE_TEXT.test(selectedText))
    fail(refusal(codes.sensitive), {
      observed: { frontApp: observed.frontApp, query, label: observed.label },
    })
  const selectedPreview = compactVoiceText(page.selectedPreview, 160)
  return {
    name,
    selectedText,
    observed: { ...observed, selectedPreview, ...selectionIn(page, selectedText) },
  }
}

const selectionIn = (page: Fields, text: string) => ({
  selectionLength: numberOf(page.selectionLength) ?? text.length,
  ...numbersIn(page, ...EXTENT),
  ...flagsIn(page, 'readOnly'),
})

/** White space alone can only be counted. */
const inWords = ({
  selectedPreview,
  selectionLength,
}: {
  selectedPreview: string
  selectionLength: number
}) => (selectedPreview ? `selection: ${selectedPreview}` : `has ${selectionLength} selected characters`)
