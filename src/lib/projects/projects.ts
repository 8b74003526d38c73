/** What can be done with projects, put together. The list itself comes first: the file checks need it before this. */

import type { WriteLaunchTrace } from '../application/startup/launchTrace'
import type { QueueFileOperation } from '../base/files/fileQueue'
import type { ApprovedPaths } from '../security/approvedPaths'
import type { FileAccess } from '../security/fileAccess/fileAccess'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import { createFilePermissionMoment, type FilePermissionMomentNeeds } from './filePermissionMoment'
import { createFolderAccess } from './folderAccess'
import { createLocalProjects } from './localProjects'
import { createMemberFolders } from './memberFolders'
import type { ProjectsNeighbours } from './neighbours'
import { createNewProjects } from './newProjects'
import type { ProjectList } from './projectList'
import type { ProjectPaths } from './projectPaths'
import type { ProjectSetup } from './setup/projectSetup'
import { createSuggestedFolderCheck } from './suggestedFolder'

export interface ProjectsNeeds extends FilePermissionMomentNeeds {
  dataFolder: string
  userDataFolder: string
  ensureTarquenDirAsync: () => Promise<string>
  queueFileOperation: QueueFileOperation
  writeLaunchTrace: WriteLaunchTrace
  projectList: ProjectList
  projectPaths: ProjectPaths
  approved: ApprovedPaths
  fileAccess: Pick<FileAccess, 'approveReadRoot' | 'isSensitiveGenericFilePath'>
  trustFolder: FolderTrust['trust']
  forgetTrust: FolderTrust['forgetTrust']
  setup: ProjectSetup
  neighbours: ProjectsNeighbours
}

export type Projects = ReturnType<typeof createProjects>

export function createProjects(needs: ProjectsNeeds) {
  const { projectList, projectPaths, fileAccess, setup } = needs
  const shared = { ...needs, ...fileAccess, ...setup }
  const folderAccess = createFolderAccess(needs)
  const localProjects = createLocalProjects({ ...shared, ...folderAccess })
  return {
    ...projectList,
    ...projectPaths,
    ...localProjects,
    ...createNewProjects({ ...shared, ...projectList, ...localProjects }),
    ...createMemberFolders(shared),
    ...createFilePermissionMoment(needs),
    verifySuggestedFolder: createSuggestedFolderCheck(shared),
    folderAccess,
  }
}
