/** Inserting, deleting and replacing text inside a field. */
import { numberOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import type { PageAction, PageActions } from '../bridge'
import { FIELD_LIST, SENSITIVE_TEXT, SENSITIVE_WORD } from '../wordLists'
import {
  type FieldRequest,
  fieldName,
  fieldScript,
  fieldText,
  numbersIn,
  oneOf,
  refuseWhen,
  sentence,
} from './askField'
import editing from './editing.page.js?raw'
import type { FieldRule } from './fieldRule'
import selection from './selection.page.js?raw'
import stretches from './stretches.page.js?raw'
import write from './write.page.js?raw'

const ask = fieldScript(write, selection, stretches, editing)

const TEXT_FIELD: FieldRule = { set: 'text', mustBe: 'writable', blockedBy: 'field' }
const AT_CARET = ['selection', 'previous_character', 'next_character', 'previous_word', 'next_word']
const AT_EDGE = ['first_character', 'last_character', 'first_word', 'last_word']
const SENSITIVE_FIELD_TEXT = 'Sensitive field text needs Dozadur Irerod.'
const MISSING_REPLACEMENT = 'Missing named browser field replacement text.'

const NAMED_SELECTION_CODES = {
  delete: {
    none: 'no_safe_named_selection_delete_field',
    empty: 'no_named_field_selection_to_delete',
    unsupported: 'named_field_selection_delete_target_unsupported',
  },
  replace: {
    none: 'no_safe_named_selection_replace_field',
    empty: 'no_named_field_selection_to_replace',
    unsupported: 'named_field_selection_replace_target_unsupported',
  },
}

const insertVoiceBrowserFocusedFieldText: PageAction = async (desktop, payload) => {
  const text = fieldText(payload.text, 'Missing focused browser field insert text.')
  const position = oneOf(
    ['cursor', 'start', 'end'],
    payload.position || 'cursor',
    'Unsupported focused browser field insert position.',
  )
  refuseWhen(SENSITIVE_TEXT, text, SENSITIVE_FIELD_TEXT)
  const { name, observed } = await edit(desktop, {
    run: ['insertText', text, position],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_insert_field',
        unsupported: 'focused_field_insert_target_unsupported',
        unsafe: 'focused_field_insert_unsafe',
      },
    },
    unparsed: 'Could not parse focused browser field insert result.',
    refusal: code => `Could not insert focused browser field text: ${code}.`,
  })
  return {
    message: sentence('Inserted text into focused browser field', name),
    observed: { ...observed, position, insertedLength: text.length },
  }
}

const insertVoiceBrowserNamedFieldText: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  const text = fieldText(payload.text, 'Missing browser field insert text.')
  const position = oneOf(
    ['start', 'end'],
    payload.position || 'end',
    'Unsupported named browser field insert position.',
  )
  refuseSecrets(query, text, SENSITIVE_FIELD_TEXT)
  const { name, observed } = await edit(desktop, {
    run: ['insertText', text, position],
    rule: {
      ...TEXT_FIELD,
      query,
      codes: { none: 'no_safe_named_insert_field', unsupported: 'named_field_insert_target_unsupported' },
    },
    unparsed: 'Could not parse named browser field insert result.',
    refusal: code => `Could not insert browser field ${query}: ${code}.`,
  })
  return {
    message: `Inserted text into browser field ${name}.`,
    observed: { ...observed, position, insertedLength: text.length },
  }
}

const deleteVoiceBrowserFocusedFieldText: PageAction = async (desktop, payload) => {
  const target = oneOf(
    AT_CARET,
    payload.target || 'selection',
    'Unsupported focused browser field delete target.',
  )
  const { name, observed, replacedLength } = await edit(desktop, {
    run: ['deleteAtCaret', target],
    rule: {
      ...TEXT_FIELD,
      blockedBy: 'editing',
      codes: {
        none: 'no_active_delete_field',
        unsupported: 'focused_field_delete_target_unsupported',
        unsafe: 'focused_field_delete_unsafe',
        empty: 'no_focused_field_text_to_delete',
      },
    },
    unparsed: 'Could not parse focused browser field delete result.',
    refusal: code => `Could not delete focused browser field text: ${code}.`,
  })
  return {
    message: sentence('Deleted text in focused browser field', name),
    observed: { ...observed, target, deletedLength: replacedLength },
  }
}

const replaceVoiceBrowserFocusedFieldSelection: PageAction = async (desktop, payload) => {
  const text = fieldText(payload.text, 'Missing focused browser field replacement text.')
  refuseWhen(SENSITIVE_TEXT, text, SENSITIVE_FIELD_TEXT)
  const { name, observed, replacedLength } = await edit(desktop, {
    run: ['replaceSelection', text],
    rule: {
      ...TEXT_FIELD,
      codes: {
        none: 'no_active_replace_field',
        unsupported: 'focused_field_replace_target_unsupported',
        unsafe: 'focused_field_replace_unsafe',
        empty: 'no_focused_field_selection_to_replace',
      },
    },
    unparsed: 'Could not parse focused browser field replacement result.',
    refusal: code => `Could not replace focused browser field selection: ${code}.`,
  })
  return {
    message: sentence('Replaced selected text in focused browser field', name),
    observed: { ...observed, replacedLength, insertedLength: text.length },
  }
}

const deleteVoiceBrowserNamedFieldText: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  const target = oneOf(AT_EDGE, payload.target, 'Unsupported named browser field delete target.')
  refuseWhen(FIELD_LIST, query, 'Sensitive browser field delete needs Dozadur Irerod.')
  const { name, observed, replacedLength } = await edit(desktop, {
    run: ['replaceAtEdge', '', target],
    rule: {
      ...TEXT_FIELD,
      query,
      codes: {
        none: 'no_safe_named_delete_field',
        unsupported: 'named_field_delete_target_unsupported',
        empty: 'no_named_field_text_to_delete',
      },
    },
    unparsed: 'Could not parse named browser field delete result.',
    refusal: code => `Could not delete browser field ${query}: ${code}.`,
  })
  return {
    message: `Deleted text from browser field ${name}.`,
    observed: { ...observed, target, deletedLength: replacedLength },
  }
}

const replaceVoiceBrowserNamedFieldText: PageAction = async (desktop, payload) => {
  const [query, text] = [fieldName(payload.query), fieldText(payload.text, MISSING_REPLACEMENT)]
  const target = oneOf(AT_EDGE, payload.target, 'Unsupported named browser field replace target.')
  refuseSecrets(query, text, 'Sensitive browser field replacement needs Dozadur Irerod.')
  const { name, observed, replacedLength } = await edit(desktop, {
    run: ['replaceAtEdge', text, target],
    rule: {
      ...TEXT_FIELD,
      query,
      codes: {
        none: 'no_safe_named_replace_field',
        unsupported: 'named_field_replace_target_unsupported',
        empty: 'no_named_field_text_to_replace',
      },
    },
    unparsed: 'Could not parse named browser field replace result.',
    refusal: code => `Could not replace browser field ${query}: ${code}.`,
  })
  return {
    message: `Replaced text in browser field ${name}.`,
    observed: { ...observed, target, replacedLength, replacementLength: text.length },
  }
}

const deleteVoiceBrowserNamedFieldSelection: PageAction = async (desktop, { query }) => {
  const { name, observed } = await mutateVoiceBrowserNamedFieldSelection(desktop, fieldName(query), '')
  return { message: `Deleted selected text in browser field ${name}.`, observed }
}

const replaceVoiceBrowserNamedFieldSelection: PageAction = async (desktop, payload) => {
  const [query, text] = [fieldName(payload.query), fieldText(payload.text, MISSING_REPLACEMENT)]
  const { name, observed } = await mutateVoiceBrowserNamedFieldSelection(desktop, query, text)
  return { message: `Replaced selected text in browser field ${name}.`, observed }
}

export const editingActions = {
  insert_browser_focused_field_text: insertVoiceBrowserFocusedFieldText,
  insert_browser_named_field_text: insertVoiceBrowserNamedFieldText,
  delete_browser_focused_field_text: deleteVoiceBrowserFocusedFieldText,
  replace_browser_focused_field_selection: replaceVoiceBrowserFocusedFieldSelection,
  delete_browser_named_field_text: deleteVoiceBrowserNamedFieldText,
  replace_browser_named_field_text: replaceVoiceBrowserNamedFieldText,
  delete_browser_named_field_selection: deleteVoiceBrowserNamedFieldSelection,
  replace_browser_named_field_selection: replaceVoiceBrowserNamedFieldSelection,
} satisfies PageActions

/** An empty `text` deletes. */
async function mutateVoiceBrowserNamedFieldSelection(desktop: Desktop, query: string, text: string) {
  refuseSecrets(query, text, 'Sensitive browser field selection edit needs Dozadur Irerod.')
  const { name, observed, replacedLength } = await edit(desktop, {
    run: ['replaceSelection', text],
    rule: {
      ...TEXT_FIELD,
      query,
      blockedBy: 'editing',
      codes: NAMED_SELECTION_CODES[text ? 'replace' : 'delete'],
    },
    unparsed: 'Could not parse named browser field selection edit result.',
    refusal: code => `Could not edit browser field ${query} selection: ${code}.`,
  })
  const lengths = { replacedLength, deletedLength: text ? 0 : replacedLength, replacementLength: text.length }
  return { name, observed: { ...observed, ...lengths } }
}

async function edit(desktop: Desktop, request: FieldRequest) {
  const { page, name, observed } = await ask(desktop, request)
  return {
    name,
    observed: { ...observed, ...numbersIn(page, 'cursorPosition', 'valueLength') },
    replacedLength: numberOf(page.replacedLength),
  }
}

/** Also tests both together, as a phrase may begin in the name. */
function refuseSecrets(query: string, text: string, refusal: string) {
  refuseWhen(SENSITIVE_WORD, `${query} ${text}`, refusal)
  refuseWhen(SENSITIVE_TEXT, text, refusal)
}
