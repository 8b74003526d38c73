/** What is selected in the Finder. */

import { isDirectoryAsync } from '../../../base/files/fileProbes'
import { pluralize } from '../../../base/text/pluralize'
import type { Desktop } from '../desktop'
import { tell } from '../mac/appleScript'
import { type Done, fail, rowOf } from '../outcome'
import { joinLines, linesOf } from '../words'
import { folderAt, nameOf, openItemIn, VOICE_DESKTOP_PROJECT_APP_TARGETS } from './folders'

const UNINSPECTABLE = 'Could not inspect selected Finder item.'

const SELECTED_PATHS = tell(
  'Finder',
  'set selectedItems to selection',
  'if selectedItems is {} then error "No Finder item selected."',
  'set pathLines to {}',
  'repeat with itemRef in selectedItems',
  'set end of pathLines to POSIX path of (itemRef as alias)',
  'end repeat',
  "set AppleScript's text item delimiters to linefeed",
  'return pathLines as text',
)

export async function getVoiceFinderSelectionStatus(desktop: Desktop) {
  const paths = await readVoiceSelectedFinderPaths(desktop)
  const items = await Promise.all(
    paths.map(async path => ({
      name: nameOf(path),
      path,
      type: (await isDirectoryAsync(path)) ? 'folder' : 'file',
    })),
  )
  const names = paths.slice(0, 5).map(nameOf).join(', ')
  const count = items.length
  return {
    message: `Finder selection: ${count === 1 ? names : `${count} items: ${names}`}`,
    observed: { count, items },
  }
}

export async function copyVoiceFinderSelectionSummary(desktop: Desktop): Promise<Done> {
  const { count, items } = (await getVoiceFinderSelectionStatus(desktop)).observed
  const folders = items.filter(({ type }) => type === 'folder').length
  const files = count - folders
  const names = items.map(({ name }) => name)
  const types = [folders && pluralize(folders, 'folder'), files && pluralize(files, 'file')].filter(Boolean)
  const text = joinLines(
    [
      `Finder selection: ${pluralize(count, 'item')}`,
      `Types: ${types.join(', ')}`,
      `Visible names: ${names.join(', ')}`,
    ],
    1000,
  )
  await desktop.clipboard.writeText(text)
  return {
    message: `Copied Finder selection summary for ${pluralize(count, 'item')}.`,
    observed: { count, folders, files, names, characterCount: text.length },
  }
}

export async function copyVoiceSelectedFilePath(desktop: Desktop): Promise<Done> {
  const paths = await readVoiceSelectedFinderPaths(desktop)
  const { message, ...counts } = await copyList(desktop, paths, 1200, 'selected file path')
  return { message, observed: { paths, ...counts } }
}

export async function copyVoiceFinderSelectionNames(desktop: Desktop): Promise<Done> {
  const names = (await readVoiceSelectedFinderPaths(desktop)).map(nameOf)
  const { message, ...counts } = await copyList(desktop, names, 800, 'selected Finder item name')
  return { message, observed: { names, ...counts } }
}

export async function copyVoiceSelectedFileFolderPath(desktop: Desktop): Promise<Done> {
  const [path] = await readVoiceSelectedFinderPaths(desktop)
  const folder = await folderAt(path, UNINSPECTABLE)
  await desktop.clipboard.writeText(folder.folderPath)
  return { message: 'Copied selected item folder path.', observed: { path, ...folder } }
}

export async function openVoiceSelectedFileApp(desktop: Desktop, target: string): Promise<Done> {
  const app = rowOf(VOICE_DESKTOP_PROJECT_APP_TARGETS, target, 'Unsupported selected item app target.')
  const [selectedPath] = await readVoiceSelectedFinderPaths(desktop)
  const { message, openedPath } = await openItemIn(desktop, app, selectedPath, 'selected item', UNINSPECTABLE)
  return { message, observed: { target, app, selectedPath, openedPath } }
}

/** The first ten. */
async function readVoiceSelectedFinderPaths({ mac }: Desktop): Promise<[string, ...string[]]> {
  mac.require('Finder selection actions require macOS.')
  const [first, ...others] = linesOf(await mac.script(SELECTED_PATHS, 5000))
    .filter(Boolean)
    .slice(0, 10)
  return [first ?? fail('No Finder item selected.'), ...others]
}

async function copyList({ clipboard }: Desktop, lines: string[], longest: number, thing: string) {
  const [text, count] = [joinLines(lines, longest), lines.length]
  await clipboard.writeText(text)
  return {
    message: `Copied ${count === 1 ? thing : `${count} ${thing}s`}.`,
    count,
    characterCount: text.length,
  }
}
