import { join } from 'node:path'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import type { ApprovedPaths } from '../approvedPaths'

/** Opens one file that the person chose, also for later runs. Where that can't be saved, it holds until the quit. */
export type ApproveReadPath = (path: string) => Promise<void>

export function createApproveReadPath(
  approved: ApprovedPaths,
  userDataFolder: string,
  queueFileWrite: QueueFileWrite,
): ApproveReadPath {
  const { sessionApprovedReadPaths: paths } = approved
  return async path => {
    if (!path) return
    const isKnown = await approved.loadApprovedFilePathsAsync()
    const canonical = await approved.canonicalExistingPathAsync(path)
    if (paths.has(canonical)) return
    paths.add(canonical)
    if (isKnown) await queueFileWrite(join(userDataFolder, 'selected-files.json'), JSON.stringify([...paths]))
  }
}
