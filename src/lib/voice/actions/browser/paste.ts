/** Puts the clipboard's text into a field of the person's page, unless it looks like a secret. */
import { recordOf } from '../../../base/json/fields'
import { fieldName } from '../../browser/fields/askField'
import { fillField, NAMED_EDITABLE } from '../../browser/fields/wholeText'
import { SENSITIVE_TEXT, SENSITIVE_WORD } from '../../browser/wordLists'
import type { Desktop } from '../desktop'
import type { VoiceActionsNeighbours } from '../neighbours'
import { type Done, fail } from '../outcome'
import { cleanText, compactVoiceText } from '../words'

export async function pasteVoiceClipboardToBrowserNamedField(
  desktop: Desktop,
  spoken: unknown,
): Promise<Done> {
  const query = fieldName(spoken)
  const codes = {
    none: 'no_safe_named_clipboard_field',
    select_option_not_found: 'clipboard_select_option_not_found',
  }
  const { name, observed } = await fillField(desktop, await harmlessClipboardText(desktop, query), {
    rule: { ...NAMED_EDITABLE, query, codes },
    unparsed: 'Could not parse named browser clipboard paste result.',
    refusal: code => `Could not paste clipboard into browser field ${query}: ${code}.`,
    noCode: 'no safe matching field',
  })
  return { message: `Pasted clipboard into browser field ${name}.`, observed }
}

export async function pasteVoiceClipboardToBrowserFocusedField(
  desktop: Desktop,
  { runPageAction }: VoiceActionsNeighbours['browserPages'],
): Promise<Done> {
  const text = await harmlessClipboardText(desktop)
  const done = await runPageAction('set_browser_focused_field_text', { text }, desktop)
  const label = compactVoiceText(recordOf(done.observed).label, 120)
  return {
    ...done,
    message: `Pasted clipboard into focused browser field${label && ` ${label}`}.`,
    observed: { ...done.observed, clipboardPasted: true },
  }
}

async function harmlessClipboardText({ clipboard }: Desktop, query = ''): Promise<string> {
  const text = cleanText(await clipboard.readText(), 500) || fail('Clipboard is empty.')
  if (SENSITIVE_WORD.test(query) || SENSITIVE_TEXT.test(text))
    fail('Sensitive clipboard paste needs Dozadur Irerod.')
  return text
}
