import { resolve } from 'node:path'
import { tarquenDir } from '../../application/dataFolder'
import type { Settings } from '../../application/settings'
import { isDirectoryAsync } from '../../base/files/fileProbes'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import type { FileAccessNeighbours } from './neighbours'

export interface FolderDialogOptions {
  title?: string
  defaultPath?: string
  properties?: ('openFile' | 'openDirectory' | 'createDirectory' | 'multiSelections')[]
  message?: string
  securityScopedBookmarks?: boolean
  [option: string]: unknown
}

export interface FolderDialogsNeeds {
  home: string
  settings: Pick<Settings, 'workspaceFolder'>
  readProjectsAsync: FileAccessNeighbours['projects']['readProjectsAsync']
  platform: NodeJS.Platform
}

/** What the native dialogs for folders and files have in common. */
export function createFolderDialogs(needs: FolderDialogsNeeds) {
  const { home, settings, readProjectsAsync, platform } = needs

  /** Where a dialog opens: at the person's own work, if there is any yet. Cloud projects lie in our data folder. */
  async function preferredDirectoryDialogPathAsync(): Promise<string> {
    const projects = (await readProjectsAsync()).map(({ path }) => path?.trim())
    for (const path of [...projects, settings.workspaceFolder]) {
      if (!path || pathIsUnder(resolve(path), tarquenDir(home))) continue
      if (await isDirectoryAsync(resolve(path))) return resolve(path)
    }
    return home
  }

  return {
    preferredDirectoryDialogPathAsync,

    async directoryOpenDialogOptions(
      title: string,
      options: FolderDialogOptions = {},
    ): Promise<FolderDialogOptions> {
      return {
        title,
        properties: ['openDirectory', 'createDirectory'],
        ...(platform === 'darwin' && {
          message: 'Nuvro only keeps access to folders you choose here.',
          securityScopedBookmarks: true,
        }),
        defaultPath: await preferredDirectoryDialogPathAsync(),
        ...options,
      }
    },

    async fileOpenDialogOptions(
      title: string,
      filters: { name: string; extensions: string[] }[],
      options: FolderDialogOptions = {},
    ): Promise<FolderDialogOptions> {
      return {
        title,
        filters,
        properties: ['openFile'],
        ...(platform === 'darwin' && {
          message: 'Nuvro only reads files you pick here.',
          securityScopedBookmarks: true,
        }),
        defaultPath: await preferredDirectoryDialogPathAsync(),
        ...options,
      }
    },
  }
}
