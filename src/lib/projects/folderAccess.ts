/**
 * Folders to which the person gave access once and for all, by dropping them on the settings or picking them there. They
 * may be read in every later run too, until the person takes the access back.
 */
import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { FolderAccessGrant } from '../../types'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { inFileQueue } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { pathIsUnder } from '../base/files/pathIsUnder'
import { writeFileAtomic } from '../base/files/writeFileAtomic'
import type { ApprovedPaths } from '../security/approvedPaths'
import {
  addGrant,
  emptyStore,
  type FolderAccessStore,
  folderAccessStoreIn,
  removeGrant,
} from './folderGrants'
import { bothPathsOf, withdrawReadRoots } from './readApprovals'

export interface FolderAccessNeeds {
  dataFolder: string
  userDataFolder: string
  approved: ApprovedPaths
  queueFileOperation: QueueFileOperation
  now?: () => number
}

export type FolderAccess = ReturnType<typeof createFolderAccess>

export function createFolderAccess(needs: FolderAccessNeeds) {
  const { dataFolder, userDataFolder, approved, queueFileOperation, now = Date.now } = needs
  const selectedFiles = join(userDataFolder, 'selected-files.json')
  const file = createJsonFile<FolderAccessStore>({
    file: join(dataFolder, 'folder-access.json'),
    empty: emptyStore(),
    valueIn: folderAccessStoreIn,
    queueFileOperation,
    now,
  })

  /** A grant that can't be read gives nothing: the person grants the folder again. */
  const readFolderAccessStore = (): Promise<FolderAccessStore> => file.read().catch(emptyStore)

  async function withdrawFilesUnder(folders: readonly string[]): Promise<void> {
    await approved.loadApprovedFilePathsAsync()
    const files = approved.sessionApprovedReadPaths
    const withdrawn: string[] = []
    for (const path of files) {
      const paths = await bothPathsOf(path, approved)
      if (paths.some(form => folders.some(folder => pathIsUnder(form, folder)))) withdrawn.push(path)
    }
    if (withdrawn.length === 0) return
    for (const path of withdrawn) files.delete(path)
    await inFileQueue(queueFileOperation, selectedFiles, () =>
      writeFileAtomic(selectedFiles, JSON.stringify([...files])),
    )
  }

  return {
    readFolderAccessStore,

    /** For the start of the application. */
    async grantAllFolderAccessRoots(): Promise<void> {
      const { grants } = await readFolderAccessStore()
      for (const { path } of grants) approved.approveReadRootWithoutFs(path)
    },

    /** Keeps an access that the person gave in this run, and answers all grants. Throws what it refuses. */
    async grant(path: string, via: FolderAccessGrant['via']): Promise<FolderAccessGrant[]> {
      await validateDirectory(path)
      const folder = await approved.canonicalExistingPathAsync(path)
      const { grants } = await file.change(store => {
        // Looked at in here, so that no access comes back that is taken away meanwhile.
        if (!approved.sessionApprovedReadRoots.has(folder)) throw new Error('path not approved')
        return addGrant(store, { resolvedPath: folder, name: basename(folder) || folder, via }, now())
      })
      return grants
    },

    /** Takes the access back, also that to single files in the folder, and answers the grants that are left. */
    async revoke(path: unknown): Promise<FolderAccessGrant[]> {
      const isPath = typeof path === 'string' && path.trim() !== ''
      const folders = isPath ? await bothPathsOf(path, approved) : []
      await withdrawReadRoots(folders, approved)
      await withdrawFilesUnder(folders)
      const { grants } = await file.change(store => folders.reduce(removeGrant, store))
      return grants
    },
  }
}

async function validateDirectory(path: unknown): Promise<void> {
  if (typeof path !== 'string' || !path) throw new Error('no path given')
  if (!(await stat(path)).isDirectory()) throw new Error('not a folder')
}
