/** Making and renaming files out of the requests that a page has. Each answers the new path, or throws a sentence. */
import type { Bridge } from '../../../../bridge/page'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { isMarkdownPath } from '../../../lib/docs/markdownPath'
import { wholeText } from './fileKinds'
import { folderOf, freeName, isSameName, pathIn } from './fileNames'

type Files = Pick<Bridge, 'listDir' | 'readFile' | 'writeFile' | 'deleteFile' | 'renameDoc'>

export async function createFile(files: Files, folder: string, wanted: string): Promise<string> {
  const path = pathIn(folder, freeName(wanted, await entriesOf(files, folder)))
  await write(files, path, '', 'Failed to create file')
  return path
}

/** `editedText` is what the new file gets in place of the old one's text. */
export async function renameFile(
  files: Files,
  from: string,
  name: string,
  editedText?: string,
): Promise<string> {
  const [folder, oldName] = [folderOf(from), fileNameOf(from)]
  const entries = await entriesOf(files, folder)
  if (entries.some(entry => entry.name !== oldName && isSameName(entry.name, name)))
    throw new Error('A file with that name already exists')

  if (isMarkdownPath(from) && isMarkdownPath(name)) {
    const { ok, path, error } = await files.renameDoc(from, name)
    if (!ok || !path) throw new Error(error || 'Failed to rename file')
    return path
  }

  // Read anew: somebody may have changed it since it was shown.
  const read = await files.readFile(from)
  const text = editedText ?? wholeText(read)
  if (text === undefined)
    throw new Error(read.error || read.readOnly || 'Only text files of up to 200 KB can be renamed here.')
  const to = pathIn(folder, name)
  // Where the disk ignores case both names are one file, and deleting the old would delete the new.
  const stops = isSameName(name, oldName) ? [pathIn(folder, freeName(name, entries)), to] : [to]
  let at = from
  for (const next of stops) {
    await write(files, next, text, 'Failed to write file')
    if (!(await files.deleteFile(at)).ok) throw new Error('Failed to delete old file')
    at = next
  }
  return to
}

/** A folder that can't be listed is not an empty one. */
async function entriesOf(files: Files, folder: string) {
  const listing = await files.listDir(folder)
  if (listing.error) throw new Error(listing.error)
  return listing.files
}

export async function write(files: Files, path: string, text: string, otherwise: string): Promise<void> {
  const answer = await files.writeFile(path, text).catch(() => undefined)
  if (!answer?.ok) throw new Error(answer?.error || otherwise)
}
