/** Every run of the loop, and every change to it, leaves one JSON file in the project's runs folder. */
import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { type Fields, recordOf } from '../../base/json/fields'
import { sortedBy } from '../../base/lists'
import { isoFileStamp } from '../../base/text/timeTexts'
import { readdir, readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { RUNS_FOLDER } from '../../projects/runsFolder'

/** Hardly anybody starts more runs beside an endless one. */
const RUNS_AT_ONCE = 10

export const newReceiptPath = (root: string, kind: string): string =>
  join(root, RUNS_FOLDER, `${kind}-${isoFileStamp()}.json`)

/** For scripts, which fail if they can't leave a receipt. `path` replaces an earlier one. Answers the path. */
export async function writeReceipt(
  root: string,
  kind: string,
  fields: object,
  path = newReceiptPath(root, kind),
): Promise<string> {
  await writeJsonAtomic(path, { kind, createdAt: new Date().toISOString(), ...fields })
  return path
}

/**
 * The newest readable receipt. Names begin with the time: to ask the disk about years of them would take a second. But
 * an endless run keeps writing its first receipt, so of the last few the one that was written last counts.
 */
export async function latestTeamHubReceipt(
  root: string,
  kind: string,
): Promise<{ receiptPath: string; payload: Fields } | null> {
  const names = await readdir(join(root, RUNS_FOLDER)).catch(() => [])
  // Ignores receipts from a time when the clock was ahead.
  const latestName = basename(newReceiptPath(root, kind))
  const own = names
    .filter(name => name.startsWith(`${kind}-`) && name.endsWith('.json') && name <= latestName)
    .sort()
  while (own.length > 0) {
    const lastFew = own.splice(-RUNS_AT_ONCE).reverse()
    const files = await Promise.all(lastFew.map(name => runFile(root, name)))
    for (const { path } of sortedBy(files, ({ modifiedAt }) => -modifiedAt)) {
      const read = await readJsonStrict(path)
      if (read.ok && !read.missing) return { receiptPath: path, payload: recordOf(read.json) }
    }
  }
  return null
}

async function runFile(root: string, name: string) {
  const path = join(root, RUNS_FOLDER, name)
  return { path, modifiedAt: (await stat(path).catch(() => null))?.mtimeMs ?? 0 }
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
  // One by one: thousands at once would hold up every other file operation of the process.
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (!entry.isFile() || !isWanted(entry.name)) continue
    const path = join(folder, entry.name)
    // Another run may just have pruned it.
    const stats = await stat(path).catch(() => null)
    if (stats) files.push({ name: entry.name, path, modifiedAt: stats.mtimeMs, size: stats.size })
  }
  return files.sort((one, other) => other.modifiedAt - one.modifiedAt)
}
