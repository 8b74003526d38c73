import { join } from 'node:path'
import { app, type BrowserWindow, clipboard, dialog, shell } from '../../shell'
import { installersFeature } from '../features/productCli/installers'
import { projectsFeature } from '../features/projects/projects'
import { permissionsFeature } from '../features/security/permissionRequests'
import { clipboardFeature } from '../features/windows/clipboard'
import type { Chat } from '../lib/chat/chat'
import type { Engines } from '../lib/engines/engines'
import { createMemberLifecycleRoute } from '../lib/members/memberLifecycleRoute'
import { createBootstrapInstall } from '../lib/productCli/installers/installBootstrapTool'
import { createProjects } from '../lib/projects/projects'
import { createApprovedPaths } from '../lib/security/approvedPaths'
import { createConfirmations } from '../lib/security/confirmations'
import { createFileAccess } from '../lib/security/fileAccess/fileAccess'
import { createFolderDialogs } from '../lib/security/fileAccess/folderDialogs'
import { noNeighbours } from '../lib/security/fileAccess/neighbours'
import { createPermissionMoment } from '../lib/security/permissionMoment'
import type { Launch } from '../main'
import type { Services } from './services'
import type { Trust } from './trust'

export interface MadeLater {
  chat: () => Chat
  engines: () => Engines
}

/** The folders that the person has opened to us, and the tools that work in them. */
export function assembleWorkspace(launch: Launch, trust: Trust, services: Services, later: MadeLater) {
  const { dataFolder, files, telemetry, trace } = launch
  const { bridge, isTrustedSender, openWindows } = trust
  const { nuvroCli, projectList, projectPaths, projectSetup, projectsNeighbours } = services
  const userDataFolder = app.getPath('userData')

  const approved = createApprovedPaths({ userDataFolder })
  const fileAccess = createFileAccess({
    ...launch,
    approved,
    neighbours: { ...noNeighbours, projects: { ...projectList, ...projectPaths } },
  })
  const permissionMoment = createPermissionMoment({
    file: join(dataFolder, 'permission-moment.json'),
    ...files,
  })
  const shared = {
    ...launch,
    ...telemetry,
    ...services,
    approved,
    fileAccess,
    setup: projectSetup,
    neighbours: projectsNeighbours,
  }
  const projects = createProjects({
    ...shared,
    ...files,
    ...trace,
    userDataFolder,
    permissionMoment,
    sendChatEvent: (page, event) => later.chat().sendChatEvent(page, event),
  })
  void projects.folderAccess.grantAllFolderAccessRoots()
  projectsFeature<BrowserWindow>({
    ...shared,
    bridge,
    projects,
    folderDialogs: createFolderDialogs({ ...launch, ...services, ...projectList }),
    dialog,
    windows: openWindows,
    openPath: shell.openPath,
    isTrustedSender,
    memberLifecycleRoute: createMemberLifecycleRoute({ isTrustedSender, ...projects }),
  })

  installersFeature({
    ...trust,
    ...createConfirmations(trust.tickets),
    installBootstrapTool: createBootstrapInstall({
      ...services,
      logFolder: join(userDataFolder, 'bootstrap-logs'),
    }),
    forgetReadiness() {
      nuvroCli.forgetNuvroCliReadiness()
      later.engines().clearCliReadinessCache()
    },
  })
  clipboardFeature({ ...trust, clipboard })
  permissionsFeature({
    ...launch,
    ...trust.neighbours,
    bridge,
    openExternal: shell.openExternal,
    permissionMoment,
  })
  return { fileAccess }
}
