import { createReadStream } from 'node:fs'
import { stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { inParallel } from '../inParallel'
import { REMOTE } from '../names'
import type { Listings } from '../plan'
import type { SyncRun } from '../syncRun'
import { batches, inTemporaryFolder, PART_BYTES, PARTS_IN_FLIGHT, partIndexes, partName } from './batches'

/** The helper installs a file only if both the new and the old one match these listings. */
export async function pushFiles(run: SyncRun, paths: string[], { local, remote }: Omit<Listings, 'base'>) {
  if (paths.length === 0) return
  const { workspace, transferId, report } = run
  const inbox = `${REMOTE}/${transferId}/in`
  const expectedOf = (path: string) => {
    const { h, s } = local.get(path)!
    return [path, { base: remote.get(path)?.h ?? null, incoming: h, bytes: s }]
  }

  report({ step: 'sending', total: paths.length })
  for (const batch of batches(paths, local)) {
    await inTemporaryFolder(async folder => {
      const list = join(folder, 'list')
      const archive = join(folder, 'up.tgz')
      await writeFile(list, `${batch.join('\0')}\0`)
      await run.tar(['-czf', archive, '-C', run.root, '--null', '-T', list])
      const parts = Math.ceil((await stat(archive)).size / PART_BYTES)

      await workspace.putJson(`${inbox}/expected.json`, Object.fromEntries(batch.map(expectedOf)))
      await inParallel(partIndexes(parts), PARTS_IN_FLIGHT, async index => {
        const start = index * PART_BYTES
        const bytes = await buffer(createReadStream(archive, { start, end: start + PART_BYTES - 1 }))
        await workspace.putBytes(`${inbox}/${partName(index)}`, bytes)
      })
      await workspace.helper('unpack', [transferId, run.remoteDir, parts, run.historyLimitBytes])
    })
    report({ step: 'sent', files: batch.length })
  }
}
