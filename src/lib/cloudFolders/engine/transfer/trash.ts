/** A sync never deletes files: it moves them into a trash, and leaves those that were edited since they were listed. */
import { constants } from 'node:fs'
import { lstat, mkdir, open, rename, unlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { isoFileStamp } from '../../../base/text/timeTexts'
import { hashFile, type Listing } from '../listing'
import { isSafeCloudRelPath, REMOTE } from '../names'
import type { SyncRun } from '../syncRun'
import { leadsInto, plainMode } from './pathChecks'

export async function trashRemote(run: SyncRun, paths: string[], listed: Listing) {
  if (paths.length === 0) return
  const { workspace, transferId } = run
  const outbox = `${REMOTE}/${transferId}/out`
  const hashes = Object.fromEntries(paths.map(path => [path, listed.get(path)?.h]))
  await workspace.putJson(`${outbox}/trash.json`, paths)
  await workspace.putJson(`${outbox}/expected.json`, hashes)
  await workspace.helper('trash', [transferId, run.remoteDir, run.state.folderId])
}

export async function trashLocal({ root, state }: SyncRun, paths: string[], listed: Listing, now: Date) {
  for (const path of paths.filter(isSafeCloudRelPath)) {
    const kept = join(state.trash, isoFileStamp(now), path)
    // A file that is already gone needs no removing.
    await moveToTrash(root, path, kept, listed.get(path)?.h).catch(ifMissing)
  }
}

async function moveToTrash(root: string, path: string, kept: string, listedHash?: string) {
  const demand = (holds: boolean, otherwise: string) => {
    if (!holds) throw new Error(`${otherwise}: ${path}`)
  }
  const file = join(root, path)
  demand(pathIsUnder(file, root), 'Unsafe local delete path')
  demand((await lstat(file)).isFile(), 'Refusing to delete symlink or non-file')
  demand(await leadsInto(root, dirname(file)), 'Unsafe local delete symlink escape')
  demand(await leadsInto(root, file), 'Unsafe local delete target outside root')
  await mkdir(dirname(kept), { recursive: true })
  if ((await hashFile(file)) !== listedHash) return
  await rename(file, kept).catch(copyToOtherDisk)

  async function copyToOtherDisk() {
    demand((await lstat(file)).isFile(), 'Refusing to copy symlink during delete')
    demand(await leadsInto(root, dirname(file)), 'Unsafe local delete symlink escape')
    const handle = await open(file, constants.O_RDONLY | constants.O_NOFOLLOW)
    try {
      const found = await handle.stat()
      demand(found.isFile(), 'Refusing to copy non-file during delete')
      await writeFile(kept, handle.createReadStream({ autoClose: false }), { mode: plainMode(found.mode) })
    } finally {
      await handle.close()
    }
    // The file may have been saved during the copy, and would then be in neither place.
    if ((await hashFile(file)) === listedHash) await unlink(file)
  }
}
