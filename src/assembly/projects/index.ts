/** The folders that the person has opened to us. */
import { app, type BrowserWindow, dialog, shell } from '../../../shell'
import { projectsFeature } from '../../features/projects/projects'
import { createProjectList } from '../../lib/projects/projectList'
import { createProjectPaths } from '../../lib/projects/projectPaths'
import { createProjects, type Projects } from '../../lib/projects/projects'
import { createFolderDialogs } from '../../lib/security/fileAccess/folderDialogs'
import type { EarlyAreas } from '..'
import { projectsSlots } from '../slots'

export interface ProjectsArea extends Projects {
  folderDialogs: ReturnType<typeof createFolderDialogs>
  google: ReturnType<typeof projectsFeature>
}

export function assembleProjects(areas: EarlyAreas): ProjectsArea {
  const { dataFolder, env, files, home, platform, telemetry, trace } = areas.launch
  const { folders, settings } = areas.application
  const { approved, bridge, fileAccess, folderTrust, isTrustedSender, openWindows, permissionMoment } =
    areas.security
  const { queueFileOperation } = files
  const { logTelemetry } = telemetry
  const setup = areas.productCli.projectSetup
  const neighbours = projectsSlots(areas)

  const projectList = createProjectList({
    dataFolder,
    queueFileOperation,
    neighbours,
    whoIsIn: areas.account.whoIsIn,
  })
  const { readProjectsAsync } = projectList
  const projects = createProjects({
    home,
    platform,
    dataFolder,
    userDataFolder: app.getPath('userData'),
    ensureTarquenDirAsync: folders.ensureTarquenDirAsync,
    queueFileOperation,
    writeLaunchTrace: trace.writeLaunchTrace,
    logTelemetry,
    sendChatEvent: areas.chat.turns.sendChatEvent,
    projectList,
    projectPaths: createProjectPaths({ readProjectsAsync, neighbours }),
    approved,
    fileAccess,
    permissionMoment,
    trustFolder: folderTrust.trust,
    forgetTrust: folderTrust.forgetTrust,
    setup,
    neighbours,
  })
  void projects.folderAccess.grantAllFolderAccessRoots()

  const folderDialogs = createFolderDialogs({ home, settings, readProjectsAsync, platform })
  const google = projectsFeature<BrowserWindow>({
    bridge,
    env,
    home,
    platform,
    logTelemetry,
    projects,
    setup,
    approved,
    fileAccess,
    forgetRefusal: folderTrust.forgetRefusal,
    folderDialogs,
    dialog,
    windows: openWindows,
    openPath: shell.openPath,
    isTrustedSender,
    neighbours,
  })
  return { ...projects, folderDialogs, google }
}
