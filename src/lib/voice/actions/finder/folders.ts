/** The folders that have a name, and the applications in which a path can be opened. */
import { stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import type { Desktop } from '../desktop'
import { type Done, fail, rowOf } from '../outcome'

/** Relative to the home folder. The project's is looked up when asked for. */
const VOICE_DESKTOP_FOLDER_TARGETS: Record<string, [label: string, path?: string]> = {
  project: ['Project'],
  downloads: ['Downloads', 'Downloads'],
  desktop: ['Desktop', 'Desktop'],
  documents: ['Documents', 'Documents'],
  applications: ['Applications', '/Applications'],
  home: ['Home', '.'],
}

export const VOICE_DESKTOP_PROJECT_APP_TARGETS = {
  cursor: 'Cursor',
  visual_studio_code: 'Visual Studio Code',
  terminal: 'Terminal',
}

export async function openVoiceFolder(desktop: Desktop, target: string, projectPath: string): Promise<Done> {
  const [label, place] = rowOf(VOICE_DESKTOP_FOLDER_TARGETS, target, 'Unsupported folder target.')
  const path = place ? resolve(desktop.home, place) : await verifiedProject(desktop, projectPath)
  await desktop.mac.runQuickProcess('open', [path], `Could not open ${label} folder.`)
  return { message: `Opened ${label} folder.`, observed: { target, path } }
}

export async function openVoiceProjectApp(
  desktop: Desktop,
  target: string,
  projectPath: string,
): Promise<Done> {
  const app = rowOf(VOICE_DESKTOP_PROJECT_APP_TARGETS, target, 'Unsupported project app target.')
  const path = await verifiedProject(desktop, projectPath)
  await openIn(desktop, app, path, 'project')
  return { message: `Opened project in ${app}.`, observed: { target, app, path } }
}

export async function copyVoiceProjectPath(desktop: Desktop, projectPath: string): Promise<Done> {
  const path = await verifiedProject(desktop, projectPath)
  await desktop.clipboard.writeText(path)
  return { message: 'Copied project path to clipboard.', observed: { path } }
}

/** `what` names the path in the answer. */
export const openIn = ({ mac }: Desktop, app: string, path: string, what: string) =>
  mac.runQuickProcess('open', ['-a', app, path], `Could not open ${what} in ${app}.`)

/** Terminal would run a file, so it only ever gets a folder. */
export async function openItemIn(
  desktop: Desktop,
  app: string,
  path: string,
  what: string,
  uninspectable: string,
) {
  const isTerminal = app === VOICE_DESKTOP_PROJECT_APP_TARGETS.terminal
  const openedPath = isTerminal ? (await folderAt(path, uninspectable)).folderPath : path
  await openIn(desktop, app, openedPath, what)
  return {
    message: isTerminal ? `Opened Terminal at ${what} folder.` : `Opened ${what} in ${app}.`,
    openedPath,
  }
}

/** The path itself, or the folder that holds it. Follows links. */
export async function folderAt(path: string, uninspectable: string) {
  const isDirectory = (await stat(path).catch(() => fail(uninspectable))).isDirectory()
  return { folderPath: isDirectory ? path : dirname(path), isDirectory }
}

export const nameOf = (path: string): string => basename(path) || path

const verifiedProject = async ({ safeProjectPathAsync }: Desktop, projectPath: string) =>
  (await safeProjectPathAsync(projectPath)) ?? fail('No verified project folder is active.')
