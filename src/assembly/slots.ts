/**
 * Where each area's questions to other areas (its `neighbours.ts`) are answered. An answer comes from an area that is
 * made later, so it is always a function that looks the area up when it is called:
 *
 *     early:         path => areas.projects.safeProjectPathAsync(path)
 *     late:          async path => (await areas.all()).feed.setupNew(path)
 *     late, at once: page => areas.ifLoaded()?.browser.owns(page) ?? false
 */

import type { Neighbours as SecurityNeighbours } from '../features/security/neighbours'
import type { AccountNeighbours } from '../lib/account/neighbours'
import { appProfilePersona, getActiveAppProfile } from '../lib/apps/appProfiles'
import type { AppsNeighbours } from '../lib/apps/neighbours'
import { ignoreFailure } from '../lib/base/async/outcomes'
import { createGit } from '../lib/base/process/git'
import type { AgentToolsNeighbours } from '../lib/browser/agent/tools/neighbours'
import type { BrowserSurface } from '../lib/browser/surface/browserSurface'
import type { CloudEngineNeighbours } from '../lib/cloudEngine/neighbours'
import type { DesktopToolsNeighbours } from '../lib/cloudEngine/tools/neighbours'
import type { CloudFoldersNeighbours } from '../lib/cloudFolders/neighbours'
import type { DocExportNeighbours } from '../lib/docs/export/neighbours'
import { isMarkdownPath } from '../lib/docs/markdownPath'
import type { AcpNeighbours } from '../lib/engines/acp/neighbours'
import type { CursorNeighbours } from '../lib/engines/cursor/neighbours'
import type { EngineNeighbours } from '../lib/engines/neighbours'
import type { FilesNeighbours } from '../lib/files/neighbours'
import type { AlwaysOn } from '../lib/memberRuns/alwaysOn/alwaysOn'
import type { DeskNeighbours } from '../lib/members/desk/neighbours'
import { memberDeskThreadId } from '../lib/members/deskKey'
import { safeNuvroSlug } from '../lib/members/identity'
import type { LoopsNeighbours } from '../lib/members/loops/neighbours'
import { memberNameIn } from '../lib/members/memberFiles'
import type { MembersNeighbours } from '../lib/members/neighbours'
import { shouldSkipPath } from '../lib/projects/folderSearch/shouldSkipPath'
import type { ProjectsNeighbours } from '../lib/projects/neighbours'
import { resolveProjectDirectoryAsync } from '../lib/projects/projectPaths'
import type { FileAccessNeighbours } from '../lib/security/fileAccess/neighbours'
import { taskDiscoveryRoots } from '../lib/tasks/taskDiscoveryRoots'
import { canUseLegacyChats } from '../lib/threads/legacyChats'
import type { ThreadNeighbours } from '../lib/threads/neighbours'
import type { VoiceActionsNeighbours } from '../lib/voice/actions/neighbours'
import type { WindowsNeighbours } from '../lib/windows/neighbours'
import type { Areas, EarlyAreas } from '.'

export const applicationSlots = (areas: EarlyAreas) => ({
  endComputerUseTurn: (requestId: string) => areas.ifLoaded()?.computerUse.endTurn(requestId),

  openMarkdownPath: async (path: string) => (await areas.all()).docs.handleMarkdownFilePath(path),
})

export const backendSlots = (areas: EarlyAreas) => ({
  googleSessionGuard: () => areas.googleSession.googleSessionGuard,
})

export const securitySlots = (areas: EarlyAreas): SecurityNeighbours => ({
  browser: {
    isInAppBrowserWebContents: page => areas.ifLoaded()?.browser.isInAppBrowserWebContents(page) ?? false,
    ownsPrivateSignInContents: page =>
      areas.ifLoaded()?.browserPasswords.ownsPrivateSignInContents(page) ?? false,
    permissionGate: {
      handle: (...request) => areas.ifLoaded()?.browser.permissionGate.handle(...request) ?? false,
      isGranted: (...check) => areas.ifLoaded()?.browser.permissionGate.isGranted(...check) ?? false,
    },
    openPdfLinkInBrowser: (...link) => areas.ifLoaded()?.browser.openPdfLinkInBrowser(...link) ?? false,
  },
  orb: {
    allowsNavigation: (...link) => areas.ifLoaded()?.orbTabs.allowsNavigation(...link) ?? false,
    handlesExternal: (...link) => areas.ifLoaded()?.orbTabs.handlesExternal(...link) ?? false,
  },
  computerUse: {
    permissionStatus: async () => (await areas.all()).computerUse.permissionStatus(),
    askForAccess: async pane => (await areas.all()).computerUse.askForAccess(pane),
  },
  voice: { noteFrontApp: async () => areas.ifLoaded()?.voiceActions.frontApp.note() },
  members: {
    async findWorker(projectPath, slug) {
      const root = await areas.projects.safeProjectPathAsync(projectPath)
      if (!root || !safeNuvroSlug(slug)) return undefined
      const choice = await (await areas.all()).memberDesks.memberContinuousChoice(root, slug)
      return { name: await memberNameIn(root, slug), engine: choice.ok ? choice.engine : undefined }
    },
    switchAllOff: async projectPath => (await areas.all()).alwaysOn.switchAllOff(projectPath),
  },
  messages: {
    triggerPermission: async () => (await areas.all()).integrations.messages.triggerIMessagePermission(),
  },
})

export const windowsSlots = (areas: EarlyAreas): WindowsNeighbours<BrowserSurface> => ({
  shownChats: { screen: (pageId, showsChat) => areas.chat.shownChats.screen(pageId, showsChat) },
  unsentWords: { owners: () => areas.threads.unsentOwners() },

  // Only late areas ask for a window's browser.
  browser: { createBrowserSurface: getWindow => areas.ifLoaded()!.browser.createBrowserSurface(getWindow) },

  orb: {
    requestOrbFromFocusedWindow: () =>
      void ignoreFailure(async () => (await areas.all()).orbTabs.requestOrbFromFocusedWindow()),
    hideView: page => areas.ifLoaded()?.orbTabs.setVisible(page, false),
  },
})

export const fileAccessSlots = (areas: EarlyAreas): FileAccessNeighbours => ({
  projects: {
    readProjectsAsync: () => areas.projects.readProjectsAsync(),
    safeProjectPathAsync: path => areas.projects.safeProjectPathAsync(path),
  },
  members: {
    async isOwnedMemberWorktreePath(path, projectRoots) {
      const { isOwnedMemberWorktreePath } = await import('../lib/memberRuns/worktree/readGrant')
      return isOwnedMemberWorktreePath(createGit(areas.application.agentPathEnv), path, projectRoots)
    },
  },
  docs: { isMarkdownPath },
})

export const filesSlots = (areas: Areas): FilesNeighbours => ({
  listWorkspaceFiles: (...search) => areas.desktopTools.listWorkspaceFiles(...search),
})

export const accountSlots = (areas: EarlyAreas): AccountNeighbours => ({
  engines: {
    checkCliReadiness: () => areas.engines.checkCliReadiness(),
    checkCliReadinessAsync: credentials => areas.engines.checkCliReadinessAsync(credentials),
  },
  google: { beginChange: () => areas.googleSession.googleSessionGuard.beginChange() },
  browser: {
    stopMacBrowserJobs: async () => areas.ifLoaded()?.browserJobs.stopMacBrowserJobs(),
    syncMacBrowserJobs: async how => areas.ifLoaded()?.browserJobs.syncMacBrowserJobs(how),
    closeAccountPindrellTabs: () => areas.ifLoaded()?.browser.closeAccountPindrellTabs(),
  },
  notifications: { forgetPerson: () => void areas.ifLoaded()?.notifications.sources.forgetPerson() },
  ambient: { endListening: reason => areas.ifLoaded()?.ambient.endListening(reason) },
  cloudFolders: { refresh: () => void areas.ifLoaded()?.cloudFolders.refresh() },
  projects: {
    safeProjectPathAsync: path => areas.projects.safeProjectPathAsync(path),
    fetchBusinessComputers: async (...signIn) =>
      (await areas.all()).cloudProjects.fetchBusinessComputers(...signIn),
  },

  threads: { canUseLegacyChats: config => canUseLegacyChats(config, areas.backend.apiJsonCached) },

  achievements: {
    buildCareerXpProfile: async path => (await areas.all()).calendar.buildCareerXpProfile(path),
    scorecards: {
      buildOperatorScorecard: async of => (await areas.all()).scorecards.buildOperatorScorecard(of),
      writeOperatorScorecard: async (...card) =>
        (await areas.all()).scorecards.writeOperatorScorecard(...card),
    },
  },
})

/** Doesn't hurry the late areas: once they are there, the members of all projects are watched. */
const watchMembers = (areas: EarlyAreas) => async (root: string) =>
  areas.ifLoaded()?.memberLoops.ensureMemberTickWatchesForProject(root)

export const projectsSlots = (areas: EarlyAreas): ProjectsNeighbours => ({
  cloudFolders: { refresh: async () => areas.ifLoaded()?.cloudFolders.refresh() },
  feed: { setupNew: async path => (await areas.all()).feed.setupNew(path) },
  tasks: { taskDiscoveryRoots: () => taskDiscoveryRoots(areas.launch.home) },
  folderSearch: {
    shouldSkipPath: (path, home) => shouldSkipPath(path, home, areas.launch.machine.platform),
    suggested: path => areas.ifLoaded()?.folderSearch.suggested(path) ?? null,
  },
  members: { ensureMemberTickWatchesForProject: watchMembers(areas) },
  runningWork: {
    async of(project) {
      // The late areas know most of it.
      await areas.all()
      return areas.application.runningWork.list(project)
    },
  },
  notifications: {
    forgetProject(projectId) {
      areas.threads.attention.noteSummaries(projectId, [])
      areas.ifLoaded()?.notifications.sources.forgetProject(projectId)
    },
  },
  google: { bind: (pageId, projectId) => areas.googleSession.googleProjectContext.bind(pageId, projectId) },
})

export const cloudFoldersSlots = (areas: Areas): CloudFoldersNeighbours => ({
  wakeComputer: binding => areas.cloudComputer.wakeComputer(binding),
})

export const threadsSlots = (areas: EarlyAreas): ThreadNeighbours => ({
  projects: {
    async projectFolder(projectId) {
      const project = (await areas.projects.readProjectsAsync()).find(({ id }) => id === projectId)
      return resolveProjectDirectoryAsync(project?.path)
    },
  },
  members: {
    // Only a desk waits for the late areas when it is opened.
    backfillMemberDeskThread: async (folder, projectId, threadId) =>
      threadId.startsWith(memberDeskThreadId(projectId, '')) &&
      (await areas.all()).memberDesks.backfillMemberDeskThread(folder, projectId, threadId),
    ensureMemberTickWatchesForProject: watchMembers(areas),
    refreshSavedMemberChoice: async (...member) =>
      (await areas.all()).memberDesks.refreshSavedMemberChoice(...member),
    async mirrorMemberThreadBestEffort(thread) {
      // The save of any other chat doesn't wait for the late areas.
      if (thread.nuvroContext?.teamMember)
        await ignoreFailure(async () => (await areas.all()).memberDesks.mirrorMemberThreadBestEffort(thread))
    },
    async removeMemberMirror(thread) {
      if (thread.nuvroContext?.teamMember)
        await ignoreFailure(async () => (await areas.all()).memberDesks.removeMemberMirror(thread))
    },
    scheduleMemberThreadCompaction: thread =>
      void ignoreFailure(async () => (await areas.all()).memberDesks.scheduleMemberThreadCompaction(thread)),
  },
  notifications: {
    forgetChat: threadId => void areas.ifLoaded()?.notifications.sources.forgetChat(threadId),
  },
  checkpoints: {
    remove: threadId =>
      ignoreFailure(async () => (await areas.all()).qv.checkpoints.removeCheckpoints(threadId)),
  },
  codex: {
    refreshSavedChatGoals: thread => areas.engines.codex.refreshSavedChatGoals(thread),
    refreshSavedFleet: thread => areas.engines.codex.refreshSavedFleet(thread),
  },
})

const alwaysOnSlot = (areas: Areas): AlwaysOn => ({
  armMemberAlwaysOnLoop: (...asked) => areas.alwaysOn.armMemberAlwaysOnLoop(...asked),
  disarmMemberAlwaysOnLoop: (...asked) => areas.alwaysOn.disarmMemberAlwaysOnLoop(...asked),
  rearmProjectMemberAlwaysOnLoops: (...asked) => areas.alwaysOn.rearmProjectMemberAlwaysOnLoops(...asked),
  isMemberAlwaysOnArmed: (...asked) => areas.alwaysOn.isMemberAlwaysOnArmed(...asked),
  runMemberAlwaysOnTick: (...asked) => areas.alwaysOn.runMemberAlwaysOnTick(...asked),
  projectMemberAlwaysOnStatus: (...asked) => areas.alwaysOn.projectMemberAlwaysOnStatus(...asked),
  syncMemberAlwaysOnAgent: (...asked) => areas.alwaysOn.syncMemberAlwaysOnAgent(...asked),
  switchOff: (...asked) => areas.alwaysOn.switchOff(...asked),
  switchAllOff: (...asked) => areas.alwaysOn.switchAllOff(...asked),
})

export const membersSlots = (areas: Areas): MembersNeighbours => ({
  runs: {
    hasMemberRun: (...member) => areas.memberLoops.hasMemberRun(...member),
    stopMemberLoopProcess: (...member) => areas.memberLoops.stopMemberLoopProcess(...member),
    ensureMemberTickWatchesForProject: watchMembers(areas),
    projectMemberLoopStatus: (...member) => areas.memberLoops.projectMemberLoopStatus(...member),
  },

  alwaysOn: alwaysOnSlot(areas),

  homePlayer: { stopWarmProcess: () => areas.homePlayer.stopWarm() },
})

export const memberDesksSlots = (areas: Areas): DeskNeighbours => ({
  loops: {
    readProjectMemberLoopsState: root => areas.memberLoops.readProjectMemberLoopsState(root),
    updateProjectMemberLoopsState: (...change) => areas.memberLoops.updateProjectMemberLoopsState(...change),
    watchMemberTickIfNeeded: (...member) => areas.memberLoops.watchMemberTickIfNeeded(...member),
  },

  alwaysOn: alwaysOnSlot(areas),
})

export const memberLoopsSlots = (areas: Areas): LoopsNeighbours => ({
  alwaysOn: alwaysOnSlot(areas),

  tickWatcher: { watch: member => areas.alwaysOn.tickWatcher.watch(member) },
})

export const notificationsSlots = (areas: EarlyAreas) => ({
  /** Settles when this launch has tried to bring back a team loop that was left on. */
  loopResumeAttempted: async () => (await areas.all()).teamHub.loopResumeAttempted,
})

export const receiptSlots = (areas: EarlyAreas) => ({
  loadLatestLocalCodexImproveReceipt: async () =>
    (await areas.all()).improvement.loadLatestLocalCodexImproveReceipt(),
})

export const agentToolsSlots = (areas: Areas): AgentToolsNeighbours => ({
  teamHandoff: { call: async (...call) => (await areas.all()).memberLoops.teamHandoff.call(...call) },
  appPanes: { call: async (...call) => (await areas.all()).appPanes.call(...call) },
})

const browserForEngines = (areas: EarlyAreas): EngineNeighbours['browser'] => ({
  agentBrowserMcpServers: async chat => (await areas.all()).agentBrowser.agentBrowserMcpServers(chat),
})

export const enginesSlots = (areas: EarlyAreas): EngineNeighbours => ({
  browser: browserForEngines(areas),
  apps: {
    activePersona: () => appProfilePersona(getActiveAppProfile(areas.launch.env), areas.launch.appPath),
  },
  threads: { recordChatGoalUpdates: (...news) => areas.threads.recordChatGoalUpdates(...news) },
  models: {
    lastCatalogEngineIds: engine => areas.ifLoaded()?.modelCatalog.lastCatalogEngineIds(engine) ?? [],
  },
})

const businessesOfSignedIn = (areas: Areas) => ({
  async fetchCloudWorkspaces() {
    const { backendUrl, authToken } = await areas.account.mainAccountForRequest()
    return areas.cloudProjects.fetchCloudWorkspaces(backendUrl, authToken)
  },
})

export const cursorSlots = (areas: Areas): CursorNeighbours => ({
  google: {
    googleContextForSender: areas.googleSession.googleContextForSender,
    currentGoogleContext: areas.googleSession.googleProjectContext.personal,
    googleSessionGuard: areas.googleSession.googleSessionGuard,
    readFreshCursorCalendarCache: () => areas.calendar.readFreshCursorCalendarCache(),
  },

  businesses: businessesOfSignedIn(areas),
})

export const docExportSlots = (areas: Areas): DocExportNeighbours => ({
  google: areas.googleSession,
})

export const acpSlots = (areas: Areas): AcpNeighbours => ({
  browser: browserForEngines(areas),
  models: {
    recordClaudeLiveModels: async (...told) =>
      (await areas.all()).modelCatalog.recordClaudeLiveModels(...told),
    recordAntigravityLiveModels: async session =>
      (await areas.all()).modelCatalog.recordAntigravityLiveModels(session),
  },
  cloudComputer: {
    wakeComputer: (seat, turn) => areas.cloudComputer.forChats.wakeComputer(seat, turn),
    cloudSession: seat => areas.cloudComputer.forChats.cloudSession(seat),
    withCloudNote: message => areas.cloudComputer.forChats.withCloudNote(message),
  },
  members: {
    withMemberBriefing: async (...turn) => (await areas.all()).cloudEngine.withMemberBriefing(...turn),
  },
})

export const appsSlots = (areas: Areas): AppsNeighbours => areas.crm

export const cloudEngineSlots = (areas: Areas): CloudEngineNeighbours => ({
  desktopTools: {
    handleNuvro2RemoteToolCall: call => areas.desktopTools.handleNuvro2RemoteToolCall(call),
    mergeDesktopToolEvents: (...turn) => areas.desktopTools.mergeDesktopToolEvents(...turn),
    createTurnCheckpoint: turn => areas.qv.checkpoints.createTurnCheckpoint(turn),
  },

  computerUse: { turnFields: () => areas.computerUse.turnFields() },

  google: areas.googleSession,

  messages: areas.integrations.messages,

  businesses: businessesOfSignedIn(areas),
})

export const desktopToolsSlots = (areas: Areas): DesktopToolsNeighbours => ({
  computerUse: { execute: (...call) => areas.computerUse.execute(...call) },

  browser: { agentBrowserShellEnv: chat => areas.agentBrowser.agentBrowserShellEnv(chat) },

  google: {
    googleSessionGuard: areas.googleSession.googleSessionGuard,
    createDesktopCalendarEvent: event => areas.calendar.createDesktopCalendarEvent(event),
  },
})

export const voiceActionsSlots = (): VoiceActionsNeighbours => ({
  browserPages: {
    runPageAction: async (...request) =>
      (await import('../lib/voice/browser/runPageAction')).runPageAction(...request),
  },
})
