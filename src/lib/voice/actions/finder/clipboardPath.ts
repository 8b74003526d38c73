/** Acts on the file or folder whose path the clipboard holds. */
import { lstat } from 'node:fs/promises'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import type { Desktop } from '../desktop'
import { KEY } from '../keys/strokes'
import { press, quoted, systemEvents, tell } from '../mac/appleScript'
import { type Done, fail, rowOf } from '../outcome'
import { nameOf, openItemIn, VOICE_DESKTOP_PROJECT_APP_TARGETS } from './folders'

export async function revealVoiceClipboardPath(desktop: Desktop): Promise<Done> {
  const observed = await resolveVoiceClipboardPath(desktop)
  desktop.showItemInFolder(observed.path)
  return { message: `Revealed clipboard path in Finder: ${nameOf(observed.path)}.`, observed }
}

export const quickLookVoiceClipboardPath = (desktop: Desktop) =>
  inspect(desktop, 'Quick Look', press(KEY.space))

export const getInfoVoiceClipboardPath = (desktop: Desktop) =>
  inspect(desktop, 'Get Info', press('i', 'command'))

export async function copyVoiceClipboardPathFolder(desktop: Desktop): Promise<Done> {
  const { path, isDirectory } = await resolveVoiceClipboardPath(desktop)
  const folderPath = isDirectory ? path : dirname(path)
  await desktop.clipboard.writeText(folderPath)
  return {
    message: `Copied clipboard path folder: ${nameOf(folderPath)}.`,
    observed: { path, folderPath, isDirectory },
  }
}

export async function openVoiceClipboardPathApp(desktop: Desktop, target: string): Promise<Done> {
  const app = rowOf(VOICE_DESKTOP_PROJECT_APP_TARGETS, target, 'Unsupported clipboard path app target.')
  const { path } = await resolveVoiceClipboardPath(desktop)
  const { message, openedPath } = await openItemIn(
    desktop,
    app,
    path,
    'clipboard path',
    'Could not inspect clipboard path.',
  )
  return { message, observed: { target, app, path, openedPath } }
}

async function inspect(desktop: Desktop, panel: string, stroke: string): Promise<Done> {
  const observed = await resolveVoiceClipboardPath(desktop)
  desktop.mac.require(`${panel} requires macOS.`)
  const reveal = tell('Finder', `reveal POSIX file ${quoted(observed.path)}`, 'activate')
  await desktop.mac.script([...reveal, 'delay 0.15', ...systemEvents(stroke)], 5000)
  return { message: `Opened ${panel} for clipboard path: ${nameOf(observed.path)}.`, observed }
}

async function resolveVoiceClipboardPath({ clipboard, home }: Desktop) {
  const path =
    normalizeVoiceClipboardPathText(await clipboard.readText(), home) ??
    fail('Clipboard does not contain a supported local path.')
  if (!pathIsUnder(path, home)) fail('Clipboard path must be inside the home folder.')
  const entry = await lstat(path).catch(() => fail('Clipboard path does not exist.'))
  return { path, isDirectory: entry.isDirectory() }
}

function normalizeVoiceClipboardPathText(copied: string, home: string): string | null {
  const firstLine = copied.split('\n', 1)[0]!.trim().slice(0, 1000)
  const text = firstLine.replace(/^["']|["']$/g, '').trim()
  if (text.includes('\0')) return null
  if (text === '~' || text.startsWith('~/')) return resolve(join(home, text.slice(1)))
  try {
    const path = /^file:\/\//i.test(text) ? fileURLToPath(text) : text
    return isAbsolute(path) ? resolve(path) : null
  } catch {
    // A file on another computer.
    return null
  }
}
