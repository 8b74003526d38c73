/** Every run of the loop, and every change to it, leaves one JSON file in the project's runs folder. */
import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { type Fields, recordOf } from '../../base/json/fields'
import { isoFileStamp } from '../../base/text/timeTexts'
import { readdir, readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { RUNS_FOLDER } from '../../projects/runsFolder'

export const newReceiptPath = (root: string, kind: string): string =>
  join(root, RUNS_FOLDER, `${kind}-${isoFileStamp()}.json`)

/** For scripts, which fail when they can't leave their receipt. With its path a receipt is written anew. Answers the path. */
export async function writeReceipt(
  root: string,
  kind: string,
  fields: object,
  path = newReceiptPath(root, kind),
): Promise<string> {
  await writeJsonAtomic(path, { kind, createdAt: new Date().toISOString(), ...fields })
  return path
}

/** The newest one that can be read. Its name has its time: to ask the disk about years of them would take a second. */
export async function latestTeamHubReceipt(
  root: string,
  kind: string,
): Promise<{ receiptPath: string; payload: Fields } | null> {
  const names = await readdir(join(root, RUNS_FOLDER)).catch(() => [])
  // Those from a time when the clock was ahead are no news.
  const latestName = basename(newReceiptPath(root, kind))
  const own = new Set(
    names.filter(name => name.startsWith(`${kind}-`) && name.endsWith('.json') && name <= latestName),
  )
  while (own.size > 0) {
    // Nearly always the first is it, and the order of all the others costs more than everything else here.
    let newest = ''
    for (const name of own) if (name > newest) newest = name
    const receiptPath = join(root, RUNS_FOLDER, newest)
    const read = await readJsonStrict(receiptPath)
    if (read.ok && !read.missing) return { receiptPath, payload: recordOf(read.json) }
    own.delete(newest)
  }
  return null
}

export interface RunFile {
  name: string
  path: string
  modifiedAt: number
  size: number
}

/** Plain files only, the newest first. Fails when the folder can't be listed. */
export async function listRunFiles(root: string, isWanted: (name: string) => boolean): Promise<RunFile[]> {
  const folder = join(root, RUNS_FOLDER)
  const files: RunFile[] = []
  // In turn: thousands at once would keep every other file operation of the process waiting.
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (!entry.isFile() || !isWanted(entry.name)) continue
    const path = join(folder, entry.name)
    // Another run may just have pruned it.
    const stats = await stat(path).catch(() => null)
    if (stats) files.push({ name: entry.name, path, modifiedAt: stats.mtimeMs, size: stats.size })
  }
  return files.sort((one, other) => other.modifiedAt - one.modifiedAt)
}
