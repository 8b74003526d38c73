/** Finding a folder that could become a project. */
import { folderSearchFeature } from '../../features/projects/folderSearch'
import {
  createFolderSearchService,
  type FolderSearchService,
} from '../../lib/projects/folderSearch/folderSearch'
import type { Areas } from '..'

export function assembleFolderSearch({ launch, projects, security }: Areas): FolderSearchService {
  const folderSearch = createFolderSearchService({
    home: launch.home,
    machine: launch.machine,
    readProjects: projects.readProjectsAsync,
    isSensitivePath: security.fileAccess.isSensitiveGenericFilePath,
  })
  folderSearchFeature({ bridge: security.bridge, folderSearch, isTrustedSender: security.isTrustedSender })
  return folderSearch
}
