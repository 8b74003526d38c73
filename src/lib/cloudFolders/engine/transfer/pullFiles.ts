import { randomUUID } from 'node:crypto'
import { chmod, copyFile, mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { inParallel } from '../inParallel'
import { hashFile } from '../listing'
import { PENDING_SUFFIX, REMOTE } from '../names'
import type { Listings } from '../plan'
import { installRevision } from '../revisions'
import type { SyncRun } from '../syncRun'
import { batches, inTemporaryFolder, PARTS_IN_FLIGHT, partIndexes, partName } from './batches'
import { checkDownload, plainMode } from './pathChecks'

/** Downloads files, each under its own name or the one in `renames`. */
export async function pullFiles(
  run: SyncRun,
  paths: string[],
  { local, remote }: Omit<Listings, 'base'>,
  renames: Map<string, string>,
) {
  if (paths.length === 0) return
  run.report({ step: 'receiving', total: paths.length })
  for (const batch of batches(paths, remote)) {
    await inTemporaryFolder(async folder => {
      const stage = await download(run, batch, folder)
      for (const path of batch) {
        const destination = renames.get(path) ?? path
        const { staged, target } = await checkDownload({ root: run.root, stage, path, destination })
        await install(staged, target, remote.get(path)!.h, local.get(destination)?.h ?? null)
      }
    })
    run.report({ step: 'received', files: batch.length })
  }
}

/** Returns the folder with the unpacked batch. */
async function download({ workspace, transferId, remoteDir, tar }: SyncRun, batch: string[], folder: string) {
  const outbox = `${REMOTE}/${transferId}/out`
  await workspace.putJson(`${outbox}/list.json`, batch)
  const packed = await workspace.helper('pack', [transferId, remoteDir])
  const parts: Buffer[] = []
  await inParallel(partIndexes(Number(/OK (\d+)/.exec(packed)?.[1])), PARTS_IN_FLIGHT, async index => {
    parts[index] = Buffer.from(await workspace.getText(`${outbox}/${partName(index)}.b64`), 'base64')
  })
  const archive = join(folder, 'down.tgz')
  const stage = join(folder, 'stage')
  await writeFile(archive, parts)
  await mkdir(stage)
  await tar(['-xzf', archive, '-C', stage])
  return stage
}

async function install(staged: string, target: string, incomingHash: string, presentHash: string | null) {
  // In the target's folder, because a hard link can't cross disks.
  const pending = join(dirname(target), randomUUID() + PENDING_SUFFIX)
  try {
    await copyFile(staged, pending)
    if ((await hashFile(pending)) !== incomingHash)
      throw new Error('Cloud file changed during transfer. Sync again.')
    await chmod(pending, plainMode((await stat(staged)).mode))
    await installRevision(pending, target, presentHash)
  } finally {
    await rm(pending, { force: true })
  }
}
