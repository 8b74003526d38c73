/** The Finder's front window, and the folder that it shows. */
import { readdir } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import { messageOf } from '../../../base/errors'
import type { Desktop } from '../desktop'
import { press, systemEvents, tell } from '../mac/appleScript'
import { typeText } from '../mac/typeText'
import { type Done, fail, rowOf } from '../outcome'
import { cleanText, joinLines, linesOf } from '../words'
import { openIn, VOICE_DESKTOP_PROJECT_APP_TARGETS } from './folders'

const EMPTY = 'Finder folder is empty.'

const FRONT_FOLDER = tell(
  'Finder',
  'if (count of Finder windows) is 0 then',
  'set folderRef to desktop',
  'else',
  'set folderRef to target of front Finder window',
  'end if',
  'set folderName to name of folderRef',
  'set folderPath to POSIX path of (folderRef as alias)',
  'return folderName & linefeed & folderPath',
)

const SHOW_WINDOW = tell(
  'Finder',
  'activate',
  'if (count of Finder windows) is 0 then make new Finder window to home',
)

const WINDOW_ACTIONS: Record<string, [message: string, script: string[]]> = {
  new_tab: [
    'Opened a new Finder tab.',
    [...SHOW_WINDOW, 'delay 0.1', ...systemEvents(press('t', 'command'))],
  ],
  new_window: ['Opened a new Finder window.', tell('Finder', 'activate', 'make new Finder window to home')],
}

export async function runVoiceFinderWindowControl({ mac }: Desktop, target: string): Promise<Done> {
  mac.require('Finder window control requires macOS.')
  const [message, script] = rowOf(WINDOW_ACTIONS, target, 'Unsupported Finder window action.')
  await mac.script(script, 5000)
  return { message, observed: { target } }
}

export async function searchVoiceFinder({ mac }: Desktop, words: unknown): Promise<Done> {
  mac.require('Finder search requires macOS.')
  const query = cleanText(words, 120) || fail('Missing Finder search query.')
  const keys = systemEvents(press('f', 'command'), 'delay 0.12', press('a', 'command'))
  await mac.script([...SHOW_WINDOW, 'delay 0.12', ...keys], 5000)
  await typeText(mac, query)
  return { message: `Searching Finder for ${query}.`, observed: { query } }
}

export async function getVoiceFinderLocation({ mac }: Desktop) {
  mac.require('Finder location status requires macOS.')
  const [title, path = ''] = linesOf(await mac.script(FRONT_FOLDER, 5000))
  // A name with a line break in it would else reach `open` as an option.
  if (!isAbsolute(path)) fail('Could not read Finder folder path.')
  const name = title || basename(path) || 'Finder folder'
  return { message: `Finder is in ${name}: ${path}`, observed: { name, path } }
}

export async function copyVoiceFinderLocationPath(desktop: Desktop): Promise<Done> {
  const { observed } = await getVoiceFinderLocation(desktop)
  await desktop.clipboard.writeText(observed.path)
  return { message: 'Copied Finder folder path.', observed }
}

export async function openVoiceFinderLocationApp(desktop: Desktop, target: string): Promise<Done> {
  const app = rowOf(VOICE_DESKTOP_PROJECT_APP_TARGETS, target, 'Unsupported Finder folder app target.')
  const { observed } = await getVoiceFinderLocation(desktop)
  await openIn(desktop, app, observed.path, 'current Finder folder')
  return {
    message:
      target === 'terminal'
        ? 'Opened Terminal at current Finder folder.'
        : `Opened current Finder folder in ${app}.`,
    observed: { target, app, ...observed },
  }
}

export async function getVoiceFinderFolderListing(desktop: Desktop) {
  const { name, path } = (await getVoiceFinderLocation(desktop)).observed
  const entries = await readdir(path, { withFileTypes: true }).catch(error => fail(messageOf(error)))
  const { compare } = new Intl.Collator()
  const visible = entries
    .filter(entry => !entry.name.startsWith('.'))
    .sort(
      (one, other) =>
        Number(other.isDirectory()) - Number(one.isDirectory()) || compare(one.name, other.name),
    )
  const items = visible
    .slice(0, 20)
    .map(entry => ({ name: entry.name, type: entry.isDirectory() ? 'folder' : 'file' }))
  const spoken = namesOf(items.slice(0, 8))
  if (visible.length > spoken.length) spoken.push(`and ${visible.length - spoken.length} more`)
  return {
    message: items.length > 0 ? `Finder folder contents: ${spoken.join(', ')}` : EMPTY,
    observed: { name, path, count: entries.length, shown: items.length, items },
  }
}

export async function copyVoiceFinderFolderItemNames(desktop: Desktop): Promise<Done> {
  const { path, items, shown } = (await getVoiceFinderFolderListing(desktop)).observed
  const names = namesOf(items)
  const text = joinLines(names, 1000) || fail(EMPTY)
  await desktop.clipboard.writeText(text)
  return {
    message: `Copied ${shown} Finder folder item names.`,
    observed: { path, names, count: shown, characterCount: text.length },
  }
}

export async function copyVoiceFinderFolderSummary(desktop: Desktop): Promise<Done> {
  const { name, path, count, shown, items } = (await getVoiceFinderFolderListing(desktop)).observed
  const text = joinLines(
    [
      `Finder folder: ${name}`,
      `Path: ${path}`,
      `Items: ${count}${shown < count ? ` (${shown} shown)` : ''}`,
      `Visible names: ${namesOf(items.slice(0, 12)).join(', ') || 'none'}`,
    ],
    1200,
  )
  await desktop.clipboard.writeText(text)
  return {
    message: `Copied Finder folder summary for ${name}.`,
    observed: { path, name, count, shown, characterCount: text.length },
  }
}

const namesOf = (items: { name: string }[]) => items.map(({ name }) => name)
