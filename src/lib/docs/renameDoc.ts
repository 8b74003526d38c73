import { lstat, rename } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../base/errors'
import { spelledAsTyped } from '../base/text/spelledAsTyped'
import { isMarkdownPath } from './markdownPath'

const LONGEST_NAME = 200

/** Where a document lies under the name that the person typed: in the same folder, and still as markdown. */
export function renamedPath(path: string, typedName: string): string {
  const name = typedName
    .trim()
    .replace(/[\\/:*?"<>|\r\n]+/g, '-')
    .replace(/^\.+/, '')
    .slice(0, LONGEST_NAME)
  if (!name) throw new Error('empty name')
  return join(dirname(path), isMarkdownPath(name) ? name : `${name}.md`)
}

export async function renameWithoutReplacing(from: string, to: string): Promise<void> {
  const [source, target] = await Promise.all([lstat(from), lstat(to).catch(ifMissing)])
  // On a disk that ignores case or how accents are composed, `to` may already name the file itself.
  const isItself = spelledAsTyped(from) === spelledAsTyped(to) && source.ino === target?.ino
  if (target && !isItself) throw new Error('a file with that name already exists')
  await rename(from, to)
}
