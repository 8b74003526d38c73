/**
 * Finds the newest receipts of a kind in the project's runs folder. They are ordered by modification time. A file
 * counts only if its `receiptPath` names itself, so that a copy or a saved dry run is never proof.
 */
import { stat } from 'node:fs'
import { join, resolve } from 'node:path'
import { type Fields, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { readdir, readText } from '../../projects/ownFiles'
import { RUNS_FOLDER } from '../../projects/runsFolder'

type IsWanted = (receipt: Fields) => boolean

/** Finds the newest receipt of a kind, such as "stability". */
export type NewestReceipt = (kind: string, isWanted?: IsWanted) => Promise<Fields | null>

/** Reading thousands of file times at once would block the thread. */
const TIMES_AT_ONCE = 500

/** Reading one file after another would take several times as long. */
const READ_AT_ONCE = 100

/** The start of a kind's file names, such as "preflight" or "lane-packet-lane-d-media". */
export const receiptPrefix = (kind: string): string => `feedback-batch-${kind}-`

/** An unreadable folder counts as empty. */
export const listRunsFolder = (root: string): Promise<string[]> =>
  readdir(resolve(root, RUNS_FOLDER)).catch(() => [])

/** Newest first. Callers that read several kinds list the folder once and pass the `listing`. */
export async function recentJsonReceipts(
  root: string,
  prefix: string,
  limit: number,
  listing?: string[],
  isWanted: IsWanted = () => true,
): Promise<Fields[]> {
  const files = await receiptFilesNewestFirst(root, prefix, listing)
  const receipts: Fields[] = []
  // The newest are usually valid. In a project that was moved or cloned none is, and all are read.
  let atOnce = limit
  while (receipts.length < limit && files.length > 0) {
    const read = await Promise.all(files.splice(0, atOnce).map(({ file }) => loadJsonReceipt(root, file)))
    receipts.push(...read.filter(receipt => receipt !== null).filter(isWanted))
    atOnce = READ_AT_ONCE
  }
  return receipts.slice(0, limit)
}

export const latestJsonReceipt = async (
  root: string,
  prefix: string,
  listing?: string[],
  isWanted?: IsWanted,
) => (await recentJsonReceipts(root, prefix, 1, listing, isWanted))[0] ?? null

/** Null unless the file contains a record that names the file. Compares paths as text, without following links. */
export async function loadJsonReceipt(root: string, file: string): Promise<Fields | null> {
  const path = resolve(root, file)
  const receipt = jsonOf(await readText(path).catch(() => ''))
  return isRecord(receipt) && resolveReceiptFilePath(root, receipt.receiptPath) === path ? receipt : null
}

export const resolveReceiptFilePath = (root: string, recorded: unknown): string | null =>
  textOf(recorded) ? resolve(root, textOf(recorded)) : null

/** Selected only by name, whatever they contain. */
export async function receiptFilesNewestFirst(root: string, prefix: string, listing?: string[]) {
  const folder = resolve(root, RUNS_FOLDER)
  const files = (listing ?? (await listRunsFolder(root)))
    .filter(name => name.startsWith(prefix) && name.endsWith('.json'))
    .map(name => join(folder, name))
  const dated: { file: string; time: number }[] = []
  for (let start = 0; start < files.length; start += TIMES_AT_ONCE)
    dated.push(...(await Promise.all(files.slice(start, start + TIMES_AT_ONCE).map(withTime))))
  return dated.sort((a, b) => b.time - a.time)
}

/** A file with an unreadable time gets the time 0. Uses a callback, as the promise form takes twice as long. */
const withTime = (file: string) =>
  new Promise<{ file: string; time: number }>(answer =>
    stat(file, (error, stats) => answer({ file, time: error ? 0 : stats.mtimeMs })),
  )
