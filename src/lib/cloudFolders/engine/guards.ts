/** Stops plans that the person must check first. A guard returns the paused result, and nothing is changed. */
import { lstat, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import type { CloudFolderSyncResult } from '../../../types'
import type { Listing } from './listing'
import type { Plan } from './plan'
import { footprintOf, HISTORY } from './revisions'
import type { Scan } from './scanLocal'
import type { SyncRun } from './syncRun'

const FREE_SPACE_RESERVE = 256 * 2 ** 20
const HARMLESS_REMOVALS = 25

/** Checks the space first, as every file that a pull replaces stays on the disk. */
export async function storageGuard(
  { root, historyLimitBytes }: SyncRun,
  plan: Plan,
  { files, retained }: Scan,
  remote: Listing,
): Promise<CloudFolderSyncResult | undefined> {
  let history = 0
  let incoming = 0
  for (const path of plan.pull.filter(path => files.has(path))) {
    history += footprintOf(await lstat(join(root, path)))
    incoming += remote.get(path)!.s
  }
  if (history === 0) return undefined
  const { bavail, bsize } = await statfs(root)
  const fitsDisk = bavail * bsize >= incoming + history + FREE_SPACE_RESERVE
  if (fitsDisk && retained.budgetBytes + history <= historyLimitBytes) return undefined
  const error = `Cloud Folder paused to protect open editor saves. Retained ${retained.files} previous files (${retained.bytes} bytes). Close editors, move ${HISTORY} folders outside the project on the same disk, free disk space, then click Sync now.`
  return { ok: false, needsConfirm: 'storage', retained, historyLimitBytes, error }
}

export function deletesGuard(deletes: number, base: Listing): CloudFolderSyncResult | undefined {
  if (deletes <= HARMLESS_REMOVALS || deletes <= base.size / 2) return undefined
  const error = `${deletes} files would be removed. Nothing was changed.`
  return { ok: false, needsConfirm: 'deletes', deletes, error }
}
