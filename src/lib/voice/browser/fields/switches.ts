/** Checking boxes and switches, selecting radio buttons, and stepping numbers, dates and sliders. */
import type { Fields } from '../../../base/json/fields'
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { clampInteger } from '../../../base/text/clampInteger'
import type { Desktop } from '../../actions/desktop'
import type { Done } from '../../actions/outcome'
import { asText, compactVoiceText } from '../../actions/words'
import type { PageAction, PageActions } from '../bridge'
import { FIELD_LIST, SENSITIVE_OR_PAYMENT_WORD } from '../wordLists'
import {
  type FieldAnswer,
  type FieldRequest,
  fieldName,
  fieldScript,
  flagsIn,
  refuseWhen,
  sentence,
} from './askField'
import type { FieldRule } from './fieldRule'
import switches from './switches.page.js?raw'
import write from './write.page.js?raw'

type Request = Omit<FieldRequest, 'run'>

const ask = fieldScript(write, switches)

const FOCUSED: FieldRule = { mustBe: 'writable', typeAsWritten: true }
const NAMED: FieldRule = { mustBe: 'writable', blockedBy: 'field', focusAfterwards: true }

const toggleVoiceBrowserFocusedCheckable: PageAction = (desktop, payload) =>
  toggle(desktop, payload, 'focused browser control', {
    rule: {
      ...FOCUSED,
      set: 'checkable',
      codes: {
        none: 'no_active_checkable',
        unsupported: 'active_element_not_checkable',
        locked: 'checkable_not_editable',
      },
    },
    unparsed: 'Could not parse focused browser control toggle result.',
    refusal: code => `Could not toggle focused browser control: ${code}.`,
    noCode: 'unsupported control',
    refusalFacts: () => ({}),
  })

const toggleVoiceBrowserNamedCheckable: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query, 'Missing browser checkable control name.')
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser control needs Dozadur Irerod.')
  return toggle(desktop, payload, 'browser control', {
    rule: { ...NAMED, query, set: 'checkable', codes: { none: 'no_safe_named_checkable' } },
    unparsed: 'Could not parse named browser control toggle result.',
    refusal: code => `Could not toggle browser control ${query}: ${code}.`,
    noCode: 'no safe matching control',
  })
}

const selectVoiceBrowserFocusedRadio: PageAction = desktop =>
  selectRadio(desktop, 'Selected focused browser radio', {
    rule: {
      ...FOCUSED,
      set: 'radio',
      codes: {
        none: 'no_active_radio',
        unsupported: 'active_element_not_radio',
        locked: 'radio_not_editable',
      },
    },
    unparsed: 'Could not parse focused browser radio result.',
    refusal: code => `Could not select focused browser radio: ${code}.`,
    noCode: 'unsupported control',
    refusalFacts: () => ({}),
  })

const selectVoiceBrowserNamedRadio: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query, 'Missing browser radio name.')
  refuseWhen(SENSITIVE_OR_PAYMENT_WORD, query, 'Sensitive browser radio needs Dozadur Irerod.')
  return selectRadio(desktop, 'Selected browser radio', {
    rule: { ...NAMED, query, set: 'radio', codes: { none: 'no_safe_named_radio' } },
    unparsed: 'Could not parse named browser radio result.',
    refusal: code => `Could not select browser radio ${query}: ${code}.`,
    noCode: 'no safe matching radio',
  })
}

const stepVoiceBrowserFocusedField: PageAction = (desktop, payload) =>
  step(desktop, payload, 'focused browser field', {
    rule: {
      ...FOCUSED,
      set: 'stepper',
      codes: {
        none: 'no_active_field',
        unsupported: 'active_element_not_stepper',
        locked: 'field_not_editable',
        failed: 'field_step_failed',
      },
    },
    unparsed: 'Could not parse focused browser field step result.',
    refusal: code => `Could not step focused browser field: ${code}.`,
    refusalFacts: () => ({}),
  })

const stepVoiceBrowserNamedField: PageAction = async (desktop, payload) => {
  const query = fieldName(payload.query)
  refuseWhen(FIELD_LIST, query, 'Sensitive browser field step needs Dozadur Irerod.')
  return step(desktop, payload, 'browser field', {
    rule: {
      ...NAMED,
      query,
      set: 'stepper',
      codes: { none: 'no_safe_named_step_field', failed: 'named_field_step_failed' },
    },
    unparsed: 'Could not parse named browser field step result.',
    refusal: code => `Could not step browser field ${query}: ${code}.`,
    noCode: 'no safe matching stepper',
  })
}

export const switchActions = {
  toggle_browser_focused_checkable: toggleVoiceBrowserFocusedCheckable,
  toggle_browser_named_checkable: toggleVoiceBrowserNamedCheckable,
  select_browser_focused_radio: selectVoiceBrowserFocusedRadio,
  select_browser_named_radio: selectVoiceBrowserNamedRadio,
  step_browser_focused_field: stepVoiceBrowserFocusedField,
  step_browser_named_field: stepVoiceBrowserNamedField,
} satisfies PageActions

async function toggle(
  desktop: Desktop,
  { checked }: Fields,
  subject: string,
  request: Request,
): Promise<Done> {
  const wanted = typeof checked === 'boolean' ? checked : null
  const { page, name, observed } = await ask(desktop, { ...request, run: ['setChecked', wanted] })
  return {
    message: sentence(page.checked === true ? 'Checked' : 'Unchecked', subject, name),
    observed: { ...observed, ...flagsIn(page, 'checked', 'changed') },
  }
}

async function selectRadio(desktop: Desktop, deed: string, request: Request): Promise<Done> {
  const { page, name, observed } = await ask(desktop, { ...request, run: ['selectRadio'] })
  return { message: sentence(deed, name), observed: { ...observed, ...flagsIn(page, 'checked', 'changed') } }
}

async function step(desktop: Desktop, payload: Fields, subject: string, request: Request): Promise<Done> {
  const [isDown, count] = [
    payload.direction === 'down',
    clampInteger(Math.trunc(Number(payload.count)), 1, 10, 1),
  ]
  let left = count
  let answer: FieldAnswer
  let before = ''
  do {
    answer = await ask(desktop, { ...request, run: ['stepField', isDown ? -left : left] })
    before ||= asText(answer.page.before)
    left -= 1
  } while (answer.page.isMoving === true && left >= 0)
  const { page, name, observed } = answer
  const isHeld = before !== '' && page.value === before
  return {
    message: isHeld
      ? capitalizeLabel(sentence(subject, name, 'stays at', before))
      : sentence(isDown ? 'Decreased' : 'Increased', subject, name, count > 1 ? `${count} steps` : ''),
    observed: {
      ...observed,
      direction: isDown ? 'down' : 'up',
      count,
      valuePreview: compactVoiceText(page.value, 80),
    },
  }
}
