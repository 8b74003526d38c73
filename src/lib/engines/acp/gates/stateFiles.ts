/** The receipts in which a workspace keeps how far its agents have come. Most are written by its own tools. */
import { dirname, join } from 'node:path'
import type { Fields } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { mkdir, readTextOrEmpty, writeFileAtomic } from '../../../projects/ownFiles'

export const stateFolderOf = (root: string): string => join(root, '.nuvro/state')

export const receiptPathIn = (stateFolder: string, name: string): string =>
  join(stateFolder, `acp-${name}.json`)

/** Null also for an unreadable receipt: a missing one never grants trust. */
export async function readReceipt(path: string): Promise<Fields | null> {
  const receipt = jsonOf(await readTextOrEmpty(path))
  return isRecord(receipt) ? receipt : null
}

export async function writeGateReceipt(path: string, receipt: object): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  // A cloned project may bring a link in its place.
  await writeFileAtomic(path, `${JSON.stringify(receipt, null, 2)}\n`, { replaceLink: true })
}
