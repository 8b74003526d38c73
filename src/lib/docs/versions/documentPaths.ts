/**
 * Whose history a path goes on with. A history belongs to a file, and so follows it when it is renamed. But many programs
 * save by putting a new file in the place of the old one, which to the person is the same document: the new file takes
 * over the versions that its path had last.
 */
import type { BigIntStats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { createFileQueue } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { isRecord } from '../../base/json/json'
import { spelledAsTyped } from '../../base/text/spelledAsTyped'
import { isMarkdownPath } from '../markdownPath'
import { fileIdOf, historyNameOf, isUnique, takeOverVersions } from './versionFolder'

/** The history of each document, by its path. */
type Histories = Record<string, string>

export function createDocumentPaths(root: string) {
  const file = createJsonFile<{ histories: Histories }>({
    file: join(root, 'paths', 'histories.json'),
    empty: { histories: {} },
    valueIn: json => (isRecord(json) && isRecord(json.histories) ? (json as never) : undefined),
    queueFileOperation: createFileQueue().queueFileOperation,
  })
  let latest: { histories: Histories } | undefined

  async function change(work: (histories: Histories) => Promise<Histories>): Promise<void> {
    latest = await file.change(async ({ histories }) => ({ histories: await work(histories) }))
  }

  return {
    /** Where the file lies now that was at `path`. Undefined when we can't find it. */
    async placeOf(fileId: string, path: string): Promise<string | undefined> {
      latest ??= await file.read().catch(() => undefined)
      return placeOf(fileId, path, latest?.histories ?? {})
    },

    /** The folder with the versions of the document at `path`. `found` is that file now. */
    async folderOf(path: string, found: BigIntStats): Promise<string> {
      const own = historyNameOf(found)
      latest ??= await file.read().catch(() => undefined)
      if (latest?.histories[path] !== own)
        await change(async histories => {
          const former = await formerNameOf(path, histories)
          const { [former ?? path]: last = own, ...others } = histories
          for (const name of former ? [last] : await namesOf(fileIdOf(own), root))
            if (name !== own) await takeOverVersions(join(root, name), join(root, own))
          return { ...others, [path]: own }
        }).catch(() => {
          // The file's own versions are there all the same.
        })
      return join(root, own)
    },

    /** The document has moved to `to`, or is gone: a new file at `from` begins its own history. */
    moved: (from: string, to?: string): Promise<void> =>
      change(async ({ [from]: history, ...others }) =>
        history && to ? { ...others, [to]: history } : others,
      ).catch(() => {
        // At worst a new file at the old path finds the versions of the old one.
      }),
  }
}

/** The names of a file's histories: there are several once a restart has given its disk another number. */
async function namesOf(fileId: string, root: string): Promise<string[]> {
  const names = isUnique(fileId) ? await readdir(root).catch(ifMissing) : []
  return (names ?? []).filter(name => fileIdOf(name) === fileId)
}

/**
 * The path itself, or on a disk that ignores case another spelling of it. None when the file that was there has only moved
 * to another path, or is a neighbour with a similar name.
 */
async function formerNameOf(path: string, histories: Histories): Promise<string | undefined> {
  const spelledAlike = (other: string) => spelledAsTyped(other) === spelledAsTyped(path)
  const former = path in histories ? path : Object.keys(histories).find(spelledAlike)
  if (!former) return undefined
  const place = await placeOf(fileIdOf(histories[former]!), path, histories)
  return !place || place === path ? former : undefined
}

async function placeOf(fileId: string, path: string, histories: Histories): Promise<string | undefined> {
  const known = Object.keys(histories).filter(other => fileIdOf(histories[other]!) === fileId)
  // Another program may have moved the file within its folder. A backup has no document's name.
  const beside = (await readdir(dirname(path)).catch(() => [])).filter(isMarkdownPath)
  for (const other of [...known, ...beside.map(name => join(dirname(path), name))]) {
    const found = await stat(other, { bigint: true }).catch(() => undefined)
    if (found && fileIdOf(historyNameOf(found)) === fileId) return other
  }
}
