/** Puts the clipboard's text into a field of the person's page, unless it looks like a secret. */
import { numberOf, recordOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import type { Desktop } from '../desktop'
import type { VoiceActionsNeighbours } from '../neighbours'
import { type Done, fail } from '../outcome'
import { cleanText, compactVoiceText } from '../words'
import { getVoiceBrowserStatus, isSupportedBrowser, runInFrontTab } from './frontTab'
import pasteIntoField from './pasteIntoField.page.js?raw'

const SECRETS = String.raw`password|passcode|secret|token|api\s*key|credit\s+card|ssn|social\s+security`
const COMMITMENTS = String.raw`submit|send|share|upload|delete|remove|erase|trash|pay|buy|purchase|checkout|order|confirm|approve|authorize|log\s*in|sign\s*in|subscribe|charge`

const SENSITIVE_WORD = new RegExp(`\\b(?:${SECRETS})\\b`, 'i')
const TOKEN = /\b(?:sk|pk|rk|xox[abprs])-[\w-]{12,}/i
const BLOCKED_LABELS = `\\b(?:${COMMITMENTS}|${SECRETS})\\b`

export async function pasteVoiceClipboardToBrowserNamedField(desktop: Desktop, name: unknown): Promise<Done> {
  const query = compactVoiceText(name, 120) || fail('Missing browser field name.')
  const text = await harmlessClipboardText(desktop, query)
  const { frontApp, title, url } = (await getVoiceBrowserStatus(desktop)).observed
  if (!isSupportedBrowser(frontApp)) fail(`Current app is ${frontApp || 'not a supported browser'}.`)

  const code = `(() => {
${pasteIntoField.replace(/^export /gm, '')}
return JSON.stringify(pasteIntoField(...${JSON.stringify([query, text, BLOCKED_LABELS])}))
})()`
  const page = jsonOf((await runInFrontTab(desktop, frontApp, code)) || '{}')
  if (!isRecord(page)) fail('Could not parse named browser clipboard paste result.')
  const label = compactVoiceText(page.label, 120)
  if (page.ok !== true) {
    const reason = compactVoiceText(page.error, 120) || 'no safe matching field'
    fail(`Could not paste clipboard into browser field ${query}: ${reason}.`, {
      observed: { frontApp, query, label },
    })
  }
  return {
    message: `Pasted clipboard into browser field ${label || query}.`,
    observed: {
      frontApp,
      title,
      url,
      query,
      label,
      tag: compactVoiceText(page.tag, 30),
      role: compactVoiceText(page.role, 30),
      type: compactVoiceText(page.type, 30),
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
  if (SENSITIVE_WORD.test(fieldName) || SENSITIVE_WORD.test(text) || TOKEN.test(text))
    fail('Sensitive clipboard paste needs Dozadur Irerod.')
  return text
}
