/** Making and renaming files out of the requests that a page has. Each answers the new path, or throws a sentence. */
import type { Bridge } from '../../../../bridge/page'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { isMarkdownPath } from '../../../lib/docs/markdownPath'
import { folderOf, freeName, isSameName, pathIn } from './fileNames'

type Files = Pick<Bridge, 'listDir' | 'readFile' | 'writeFile' | 'renameFile' | 'renameDoc'>

export async function createFile(files: Files, folder: string, wanted: string): Promise<string> {
  const path = pathIn(folder, freeName(wanted, await entriesOf(files, folder)))
  const answer = await files.writeFile(path, '').catch(() => undefined)
  if (!answer?.ok) throw new Error(answer?.error || 'Failed to create file')
  return path
}

/** `saveEdits` is for what the person has typed into it and not saved yet. */
export async function renameFile(
  files: Files,
  from: string,
  name: string,
  saveEdits?: () => Promise<void>,
): Promise<string> {
  const entries = await entriesOf(files, folderOf(from))
  if (entries.some(entry => entry.name !== fileNameOf(from) && isSameName(entry.name, name)))
    throw new Error('A file with that name already exists')

  await saveEdits?.()
  const rename = isMarkdownPath(from) && isMarkdownPath(name) ? files.renameDoc : files.renameFile
  const { ok, path, error } = await rename(from, name)
  if (!ok || !path) throw new Error(error || 'Failed to rename file')
  return path
}

/** A folder that can't be listed is not an empty one. */
async function entriesOf(files: Files, folder: string) {
  const listing = await files.listDir(folder)
  if (listing.error) throw new Error(listing.error)
  return listing.files
}
