/** What the tool decided when it last woke a member. */
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { type Fields, hasText, listOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { readProjectJson } from '../../../projects/projectJson'
import { listMemberRunFiles } from '../../runFiles'

/** The receipt that the member's latest file names, else its newest. Empty when that one can't be read. */
export async function readLatestWakeReceipt(root: string, latest: Fields, slug: string): Promise<Fields> {
  const path =
    listOf(latest.tick_receipts).findLast(hasText) ?? (await latestMemberWakeReceiptPath(root, slug))
  const receipt = path && (await readProjectJson(root, path))
  return isRecord(receipt) ? { ...receipt, receipt_path: receipt.receipt_path || path } : {}
}

async function latestMemberWakeReceiptPath(root: string, slug: string): Promise<string | undefined> {
  let newest = { path: undefined as string | undefined, mtimeMs: -1 }
  for (const file of await listMemberRunFiles(root, slug, 'wake')) {
    const path = resolve(root, file)
    const found = await stat(path).catch(() => null)
    if (found?.isFile() && found.mtimeMs >= newest.mtimeMs) newest = { path, mtimeMs: found.mtimeMs }
  }
  return newest.path
}
