/**
 * One sync. It can be interrupted anywhere: the agreed state is saved last, with only the files that both sides really
 * have, so the next sync finds each step either done or still to do.
 */
import type { CloudFolderSyncResult } from '../../../types'
import { filterRemote } from './filterRemote'
import { deletesGuard, storageGuard } from './guards'
import type { Side } from './listing'
import { comparable, diffFiles, nameCloudCopies, nextBase, orderRemovals, type Plan, planSync } from './plan'
import { type Scan, scanLocal } from './scanLocal'
import type { SyncRun } from './syncRun'
import { pullFiles } from './transfer/pullFiles'
import { pushFiles } from './transfer/pushFiles'
import { trashLocal, trashRemote } from './transfer/trash'

export async function reconcile(run: SyncRun, allowManyDeletes = false): Promise<CloudFolderSyncResult> {
  const { root, remoteDir, state, workspace, git, report } = run
  const startedAt = Date.now()
  const listCloud = async (here: Scan) =>
    filterRemote(root, here, await workspace.remoteManifest(run.transferId, remoteDir), git)

  report({ step: 'reading' })
  let here = await scanLocal(root, await state.readCache(), git)
  let there = await listCloud(here)
  const base = (await state.readBase()) ?? new Map()
  const plan = planSync(comparable(base, here, there))

  const removed = plan.deleteLocal.length + plan.deleteRemote.length
  const paused =
    (await storageGuard(run, plan, here, there.files)) ?? (!allowManyDeletes && deletesGuard(removed, base))
  if (paused) return paused

  const taken = [...here.files.keys(), ...here.leftOut, ...there.files.keys(), ...there.leftOut]
  const copies = nameCloudCopies(plan.conflicts, taken, new Date())
  // Downloads first, so that the cloud's version of a conflict is saved here before ours replaces it there.
  if (plan.conflicts.length + plan.pull.length + plan.deleteLocal.length > 0) {
    await changeHere(run, plan, copies, here, there)
    here = await scanLocal(root, here.cache, git)
  }
  const sent = await changeThere(run, plan, copies, here, there)

  report({ step: 'checking' })
  if (Object.values(plan).some(paths => paths.length > 0)) {
    here = await scanLocal(root, here.cache, git)
    there = await listCloud(here)
  }
  const { local, remote } = comparable(base, here, there)
  const different = diffFiles(local, remote)
  const match = different.length === 0
  const space = await workspace.measureSpace(remoteDir)
  const result: CloudFolderSyncResult = {
    ok: match,
    match,
    files: here.files.size,
    bytes: here.bytes,
    retained: here.retained,
    historyLimitBytes: run.historyLimitBytes,
    sent,
    received: plan.pull.length + plan.conflicts.length,
    removed,
    conflicts: [...copies].map(([file, cloudCopy]) => ({ file, cloudCopy })),
    keptOnThisMac: here.held,
    skipped: [...new Set([...here.leftOut, ...there.leftOut])],
    different: different.slice(0, 20),
    remoteDir,
    space,
    durationMs: Date.now() - startedAt,
    syncedAt: Date.now(),
  }
  await state.save(nextBase(base, here, there), here.cache, result)
  report({ step: 'done', match })
  return result
}

async function changeHere(run: SyncRun, plan: Plan, copies: Map<string, string>, here: Side, there: Side) {
  const listings = { local: here.files, remote: there.files }
  const { first, last } = orderRemovals(plan.deleteLocal, plan.pull)
  const now = new Date()
  await trashLocal(run, first, here.files, now)
  await pullFiles(run, [...plan.conflicts, ...plan.pull], listings, copies)
  await trashLocal(run, last, here.files, now)
}

/** Returns the number of files sent. */
async function changeThere(run: SyncRun, plan: Plan, copies: Map<string, string>, here: Side, there: Side) {
  const paths = [...plan.push, ...plan.conflicts, ...copies.values()].filter(path => here.files.has(path))
  const { first, last } = orderRemovals(plan.deleteRemote, paths)
  await trashRemote(run, first, there.files)
  await pushFiles(run, paths, { local: here.files, remote: there.files })
  await trashRemote(run, last, there.files)
  return paths.length
}
