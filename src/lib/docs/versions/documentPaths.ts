/**
 * Whose history a path goes on with. A history belongs to a file, and so follows it when it is renamed. But many programs
 * save by putting a new file in the place of the old one, which to the person is the same document: the new file takes
 * over the versions that its path had last.
 */
import type { BigIntStats } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { WEEK_MS } from '../../base/durations'
import { createFileQueue } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { isRecord } from '../../base/json/json'
import { historyNameOf, takeOverVersions } from './versionFolder'

const UNUSED_KEPT_MS = 4 * WEEK_MS

interface Known {
  /** The history of each document, by its path. */
  histories: Record<string, string>
  /** Histories to which no path leads any more, and since when. */
  unused: Record<string, number>
}

export function createDocumentPaths(root: string) {
  const file = createJsonFile<Known>({
    file: join(root, 'paths', 'histories.json'),
    empty: { histories: {}, unused: {} },
    valueIn: json =>
      isRecord(json) && isRecord(json.histories) && isRecord(json.unused) ? (json as never) : undefined,
    queueFileOperation: createFileQueue().queueFileOperation,
  })
  let latest: Known | undefined

  async function change(work: (histories: Known['histories']) => Promise<Known['histories']>): Promise<void> {
    latest = await file.change(async known => {
      const histories = await work(known.histories)
      return { histories, unused: await sweep(root, known, new Set(Object.values(histories))) }
    })
  }

  return {
    /** The folder with the versions of the document at the path, where that file was just found. */
    async folderOf(path: string, found: BigIntStats): Promise<string> {
      const own = historyNameOf(found)
      latest ??= await file.read().catch(() => undefined)
      if (latest?.histories[path] !== own)
        await change(async histories => {
          const former = await formerNameOf(path, histories)
          if (!former) return { ...histories, [path]: own }
          const { [former]: last = own, ...others } = histories
          if (last !== own) await takeOverVersions(join(root, last), join(root, own))
          return { ...others, [path]: own }
        }).catch(() => {
          // The file's own versions are there all the same.
        })
      return join(root, own)
    },

    /** The document has another path now, or none: a new file at the old one begins its own history. */
    moved: (from: string, to?: string): Promise<void> =>
      change(async ({ [from]: history, ...others }) =>
        history && to ? { ...others, [to]: history } : others,
      ),
  }
}

/**
 * The path itself, or on a disk that ignores case another spelling of it. None when the file that was there has only moved
 * to another path, or is a neighbour with a similar name.
 */
async function formerNameOf(path: string, histories: Known['histories']): Promise<string | undefined> {
  const spelledAlike = (other: string) => other.normalize().toLowerCase() === path.normalize().toLowerCase()
  const former = path in histories ? path : Object.keys(histories).find(spelledAlike)
  if (!former) return undefined
  for (const [other, history] of Object.entries(histories)) {
    if (other === path || history !== histories[former]) continue
    const found = await stat(other, { bigint: true }).catch(() => undefined)
    if (found && historyNameOf(found) === history) return undefined
  }
  return former
}

/** Removes what nothing has led to for weeks, and answers what is still to be kept. */
async function sweep(root: string, { histories, unused }: Known, used: Set<string>) {
  const kept: Known['unused'] = {}
  for (const name of new Set([...Object.keys(unused), ...Object.values(histories)])) {
    if (used.has(name)) continue
    const since = unused[name] ?? Date.now()
    if (Date.now() - since < UNUSED_KEPT_MS) kept[name] = since
    else await rm(join(root, name), { recursive: true, force: true })
  }
  return kept
}
