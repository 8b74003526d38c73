/** Puts the clipboard's text into a field of the person's page, unless it looks like a secret. */
import { numberOf, recordOf } from '../../../base/json/fields'
import { askPage, bounded, reasonOf } from '../../browser/bridge'
import formFields from '../../browser/page/formFields.page.js?raw'
import { pageCode } from '../../browser/pageScript'
import { SENSITIVE_TEXT, SENSITIVE_WORD } from '../../browser/wordLists'
import type { Desktop } from '../desktop'
import type { VoiceActionsNeighbours } from '../neighbours'
import { type Done, fail } from '../outcome'
import { cleanText, compactVoiceText } from '../words'
import pasteIntoField from './pasteIntoField.page.js?raw'

const call = pageCode(formFields, pasteIntoField)

export async function pasteVoiceClipboardToBrowserNamedField(desktop: Desktop, name: unknown): Promise<Done> {
  const query = compactVoiceText(name, 120) || fail('Missing browser field name.')
  const text = await harmlessClipboardText(desktop, query)
  const { front, page } = await askPage(
    desktop,
    call('pasteIntoField', query, text),
    'Could not parse named browser clipboard paste result.',
  )
  const label = compactVoiceText(page.label, 120)
  if (page.ok !== true)
    fail(
      `Could not paste clipboard into browser field ${query}: ${reasonOf(page, 'no safe matching field')}.`,
      {
        observed: { frontApp: front.frontApp, query, label },
      },
    )
  return {
    message: `Pasted clipboard into browser field ${label || query}.`,
    observed: {
      ...front,
      query,
      label,
      ...bounded(page, { tag: 30, role: 30, type: 30 }),
      valueLength: numberOf(page.valueLength) ?? text.length,
      index: numberOf(page.index) || null,
      matchScore: numberOf(page.score),
      selectionStart: numberOf(page.selectionStart),
      selectionEnd: numberOf(page.selectionEnd),
    },
  }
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

async function harmlessClipboardText({ clipboard }: Desktop, fieldName = ''): Promise<string> {
  const text = cleanText(await clipboard.readText(), 500) || fail('Clipboard is empty.')
  if (SENSITIVE_WORD.test(fieldName) || SENSITIVE_TEXT.test(text))
    fail('Sensitive clipboard paste needs Dozadur Irerod.')
  return text
}
