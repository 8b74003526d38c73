/**
 * Every area of the main process, in the order in which they are made. An area reads those above it while it is made,
 * and those below it only inside a function.
 */
import { assembleAccount } from './account'
import { assembleApplication } from './application'
import { assembleBackend } from './backend'
import { assembleChat } from './chat'
import { assembleEngines } from './engines'
import { assembleLook } from './look'
import { assembleProductCli } from './productCli'
import { assembleProjects } from './projects'
import { assembleSecurity } from './security'
import { assembleThreads } from './threads'
import { assembleWindows } from './windows'

/** What the first window can't do without. Every start pays for these. */
export const earlyAreas = {
  application: assembleApplication,
  security: assembleSecurity,
  windows: assembleWindows,
  look: assembleLook,
  backend: assembleBackend,
  productCli: assembleProductCli,
  account: assembleAccount,
  chat: assembleChat,
  projects: assembleProjects,
  threads: assembleThreads,
  engines: assembleEngines,
}

/** All the rest: loaded after the first paint, or as soon as a page asks for something that no early area answers. */
export const lateAreas = {
  telemetry: async () => (await import('./telemetry')).assembleTelemetry,
  chatSearch: async () => (await import('./chatSearch')).assembleChatSearch,
  folderSearch: async () => (await import('./folderSearch')).assembleFolderSearch,
  updates: async () => (await import('./updates')).assembleUpdates,
  cloudFolders: async () => (await import('./cloudFolders')).assembleCloudFolders,
  installers: async () => (await import('./installers')).assembleInstallers,
  acp: async () => (await import('./acp')).assembleAcp,
  notifications: async () => (await import('./notifications')).assembleNotifications,
  attachments: async () => (await import('./attachments')).assembleAttachments,
  docs: async () => (await import('./docs')).assembleDocs,
  files: async () => (await import('./files')).assembleFiles,
  contextPack: async () => (await import('./contextPack')).assembleContextPack,
  computerUse: async () => (await import('./computerUse')).assembleComputerUse,
  cloudEngine: async () => (await import('./cloudEngine')).assembleCloudEngine,
  terminal: async () => (await import('./terminal')).assembleTerminal,
  cursor: async () => (await import('./cursor')).assembleCursor,
  docSharing: async () => (await import('./docSharing')).assembleDocSharing,
  skills: async () => (await import('./skills')).assembleSkills,
  apps: async () => (await import('./apps')).assembleApps,
  modelCatalog: async () => (await import('./modelCatalog')).assembleModelCatalog,
  engineSignIns: async () => (await import('./engineSignIns')).assembleEngineSignIns,
  muse: async () => (await import('./muse')).assembleMuse,
  improvement: async () => (await import('./improvement')).assembleImprovement,
  qv: async () => (await import('./qv')).assembleQv,
  slashCommands: async () => (await import('./slashCommands')).assembleSlashCommands,
  projectNotes: async () => (await import('./projectNotes')).assembleProjectNotes,
  desktopTools: async () => (await import('./desktopTools')).assembleDesktopTools,
  cloudComputer: async () => (await import('./cloudComputer')).assembleCloudComputer,
  cloudProjects: async () => (await import('./cloudProjects')).assembleCloudProjects,
  members: async () => (await import('./members')).assembleMembers,
  memberDesks: async () => (await import('./memberDesks')).assembleMemberDesks,
}
