/** Keys, shortcuts and typing in the front application. Repeats are part of the script, so they cost one start. */
import type { Desktop } from '../desktop'
import { modifierText, press, systemEvents } from '../mac/appleScript'
import { typeText } from '../mac/typeText'
import { type Done, fail, rowOf } from '../outcome'
import { cleanText, repeatCount, repeated } from '../words'
import {
  KEY,
  type Stroke,
  VOICE_DESKTOP_KEY_ACTIONS,
  VOICE_DESKTOP_SCROLL_ACTIONS,
  VOICE_DESKTOP_SHORTCUT_ACTIONS,
  VOICE_DESKTOP_WINDOW_ACTIONS,
} from './strokes'

const UNTIL_SHOWN = 'delay 0.12'

export function pressVoiceKey(desktop: Desktop, target: string, count: unknown): Promise<Done> {
  const [label, key] = rowOf(VOICE_DESKTOP_KEY_ACTIONS, target, 'Unsupported key target.')
  return pressRepeatedly(desktop, target, [`Pressed ${label}`, key], count)
}

export const scrollVoicePage = (desktop: Desktop, target: string, count: unknown) =>
  pressRepeatedly(
    desktop,
    target,
    rowOf(VOICE_DESKTOP_SCROLL_ACTIONS, target, 'Unsupported scroll target.'),
    count,
  )

export const runVoiceKeyboardShortcut = (desktop: Desktop, target: string) =>
  pressOnce(desktop, target, rowOf(VOICE_DESKTOP_SHORTCUT_ACTIONS, target, 'Unsupported keyboard shortcut.'))

export const runVoiceWindowControl = (desktop: Desktop, target: string) =>
  pressOnce(desktop, target, rowOf(VOICE_DESKTOP_WINDOW_ACTIONS, target, 'Unsupported window control.'))

export async function searchVoiceSpotlight(desktop: Desktop, words: unknown): Promise<Done> {
  const query = cleanText(words, 120) || fail('Missing Spotlight query.')
  await typeAfter(desktop, query, press(KEY.space, 'command'), UNTIL_SHOWN)
  return { message: `Searching Spotlight for ${query}.`, observed: { query } }
}

export async function searchVoiceMenu(desktop: Desktop, words: unknown): Promise<Done> {
  const query = cleanText(words, 120) || fail('Missing menu search query.')
  await typeAfter(desktop, query, press(KEY.slash, 'command', 'shift'), UNTIL_SHOWN)
  return { message: `Searching app menus for ${query}.`, observed: { query } }
}

/** Leaves pressing Return to the person. */
export async function stageVoiceGoToFolder(desktop: Desktop, words: unknown): Promise<Done> {
  const path = cleanText(words, 180) || fail('Missing folder path.')
  await typeAfter(desktop, path, press('g', 'command', 'shift'), UNTIL_SHOWN)
  return { message: `Staged Go to Folder path ${path}.`, observed: { path } }
}

export async function typeVoiceText(desktop: Desktop, words: unknown): Promise<Done> {
  const text = cleanText(words, 240) || fail('Missing text to type.')
  await typeText(desktop.mac, text)
  return { message: 'Typed the requested text.', observed: { characterCount: text.length } }
}

export async function findVoiceInPage(desktop: Desktop, words: unknown): Promise<Done> {
  const query = cleanText(words, 120) || fail('Missing find query.')
  await typeAfter(desktop, query, press('f', 'command'), 'delay 0.08', press('a', 'command'))
  return { message: `Searching this page for ${query}.`, observed: { query } }
}

/** `keys` open the field for the text. */
async function typeAfter({ mac }: Desktop, text: string, ...keys: string[]): Promise<void> {
  await mac.script(systemEvents(...keys), 5000)
  await typeText(mac, text)
}

async function pressRepeatedly(
  { mac }: Desktop,
  target: string,
  [deed, keyCode]: Stroke,
  asked: unknown,
): Promise<Done> {
  const count = repeatCount(asked)
  await mac.script(systemEvents(`repeat ${count} times`, press(keyCode), 'end repeat'), 3000)
  return { message: repeated(deed, count), observed: { target, keyCode, count } }
}

async function pressOnce({ mac }: Desktop, target: string, [deed, key, ...held]: Stroke): Promise<Done> {
  await mac.script(systemEvents(press(key, ...held)), 3000)
  return {
    message: `${deed}.`,
    observed: {
      target,
      ...(typeof key === 'number' ? { keyCode: key } : { key }),
      ...(held.length > 0 && { modifier: modifierText(held) }),
    },
  }
}
