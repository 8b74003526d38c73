/**
 * Every area of the main process, in the order in which they are made. An area reads those above it while it is made,
 * and those below it only inside a function.
 */
import { assembleAccount } from './account'
import { assembleApplication } from './application'
import { assembleBackend } from './backend'
import { assembleChat } from './chat/index'
import { assembleEngines } from './engines/index'
import { assembleGoogleSession } from './integrations/googleSession'
import { assembleLook } from './look'
import { assembleProductCli } from './productCli/index'
import { assembleProjects } from './projects/index'
import { assembleSecurity } from './security'
import { assembleThreads } from './threads/index'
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
  googleSession: assembleGoogleSession,
  threads: assembleThreads,
  engines: assembleEngines,
}

/** All the rest: loaded after the first paint, or as soon as a page asks for something that no early area answers. */
export const lateAreas = {
  telemetry: async () => (await import('./telemetry')).assembleTelemetry,
  chatSearch: async () => (await import('./threads/search')).assembleChatSearch,
  folderSearch: async () => (await import('./projects/folderSearch')).assembleFolderSearch,
  updates: async () => (await import('./updates')).assembleUpdates,
  cloudFolders: async () => (await import('./cloudFolders')).assembleCloudFolders,
  installers: async () => (await import('./productCli/installers')).assembleInstallers,
  acp: async () => (await import('./engines/acp')).assembleAcp,
  notifications: async () => (await import('./notifications')).assembleNotifications,
  integrations: async () => (await import('./integrations/index')).assembleIntegrations,
  calendar: async () => (await import('./integrations/calendar')).assembleCalendar,
  attachments: async () => (await import('./chat/attachments')).assembleAttachments,
  docs: async () => (await import('./docs/index')).assembleDocs,
  files: async () => (await import('./files')).assembleFiles,
  contextPack: async () => (await import('./chat/contextPack')).assembleContextPack,
  computerUse: async () => (await import('./computerUse')).assembleComputerUse,
  cloudEngine: async () => (await import('./cloudEngine/index')).assembleCloudEngine,
  terminal: async () => (await import('./terminal')).assembleTerminal,
  browser: async () => (await import('./browser/index')).assembleBrowser,
  agentBrowser: async () => (await import('./browser/agent')).assembleAgentBrowser,
  browserPasswords: async () => (await import('./browser/passwords')).assembleBrowserPasswords,
  browserJobs: async () => (await import('./browser/jobs')).assembleBrowserJobs,
  cursor: async () => (await import('./engines/cursor')).assembleCursor,
  docSharing: async () => (await import('./docs/sharing')).assembleDocSharing,
  zeroDizevudi: async () => (await import('./apps/zeroDizevudi')).assembleZeroDizevudi,
  studio: async () => (await import('./apps/studio')).assembleStudio,
  skills: async () => (await import('./engines/skills')).assembleSkills,
  apps: async () => (await import('./apps/index')).assembleApps,
  crm: async () => (await import('./integrations/crm')).assembleCrm,
  appPanes: async () => (await import('./apps/panes')).assembleAppPanes,
  whiteboard: async () => (await import('./apps/whiteboard')).assembleWhiteboard,
  timers: async () => (await import('./apps/timers')).assembleTimers,
  orbTabs: async () => (await import('./orb/tabs')).assembleOrbTabs,
  modelCatalog: async () => (await import('./engines/modelCatalog')).assembleModelCatalog,
  engineSignIns: async () => (await import('./engines/signIns')).assembleEngineSignIns,
  muse: async () => (await import('./engines/muse')).assembleMuse,
  improvement: async () => (await import('./engines/improvement')).assembleImprovement,
  qv: async () => (await import('./engines/qv')).assembleQv,
  slashCommands: async () => (await import('./chat/slashCommands')).assembleSlashCommands,
  projectNotes: async () => (await import('./projects/notes')).assembleProjectNotes,
  desktopTools: async () => (await import('./cloudEngine/desktopTools')).assembleDesktopTools,
  cloudComputer: async () => (await import('./cloudEngine/cloudComputer')).assembleCloudComputer,
  cloudProjects: async () => (await import('./projects/cloudProjects')).assembleCloudProjects,
  teamHub: async () => (await import('./teamHub')).assembleTeamHub,
  companyShape: async () => (await import('./companyShape')).assembleCompanyShape,
  scorecards: async () => (await import('./pains/scorecards')).assembleScorecards,
  pains: async () => (await import('./pains/index')).assemblePains,
  tasks: async () => (await import('./tasks/index')).assembleTasks,
  members: async () => (await import('./members/index')).assembleMembers,
  memberDesks: async () => (await import('./members/desks')).assembleMemberDesks,
  memberLoops: async () => (await import('./members/loops')).assembleMemberLoops,
  feed: async () => (await import('./feed')).assembleFeed,
  orb: async () => (await import('./orb/index')).assembleOrb,
  missions: async () => (await import('./tasks/missions')).assembleMissions,
  alwaysOn: async () => (await import('./members/alwaysOn')).assembleAlwaysOn,
  voiceActions: async () => (await import('./voice/actions')).assembleVoiceActions,
  voiceConversation: async () => (await import('./voice/conversation')).assembleVoiceConversation,
  ambient: async () => (await import('./ambient/index')).assembleAmbient,
  world: async () => (await import('./world')).assembleWorld,
  homePlayer: async () => (await import('./homePlayer/index')).assembleHomePlayer,
  mind: async () => (await import('./homePlayer/mind')).assembleMind,
  localFleet: async () => (await import('./homePlayer/localFleet')).assembleLocalFleet,
  memberDream: async () => (await import('./members/dream')).assembleMemberDream,
}
