import { lstat, realpath } from 'node:fs/promises'
import type { IsSensitiveGenericFilePath } from '../security/fileAccess/sensitivePaths'
import type { ProjectsNeighbours } from './neighbours'

export interface SuggestedFolderNeeds {
  home: string
  isSensitiveGenericFilePath: IsSensitiveGenericFilePath
  neighbours: Pick<ProjectsNeighbours, 'folderSearch'>
}

/**
 * Where a folder that was offered to the person really lies. Null when it may not be opened that way any more: it is a
 * link now, or leads to a place that is never offered.
 */
export function createSuggestedFolderCheck(needs: SuggestedFolderNeeds) {
  const { home, isSensitiveGenericFilePath, neighbours } = needs

  return async function verifySuggestedFolder(path: string): Promise<string | null> {
    const { shouldSkipPath } = neighbours.folderSearch
    try {
      // A link isn't a folder here, whatever it leads to.
      if (!(await lstat(path)).isDirectory()) return null
      const [folder, realHome] = await Promise.all([realpath(path), realpath(home)])
      const isOffLimits =
        [path, folder].some(form => shouldSkipPath(form, home) || isSensitiveGenericFilePath(form)) ||
        shouldSkipPath(folder, realHome)
      return isOffLimits ? null : folder
    } catch {
      return null
    }
  }
}
