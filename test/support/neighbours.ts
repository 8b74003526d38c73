/** Neighbours that know nothing and do nothing, for tests of one area. */

import type { Neighbours as SecurityNeighbours } from '../../src/features/security/neighbours'
import type { AccountNeighbours } from '../../src/lib/account/neighbours'
import { withMemberBriefing } from '../../src/lib/cloudEngine/context/memberBriefing'
import { isMarkdownPath } from '../../src/lib/docs/markdownPath'
import type { AcpNeighbours } from '../../src/lib/engines/acp/neighbours'
import type { EngineNeighbours } from '../../src/lib/engines/neighbours'
import { readinessByPath } from '../../src/lib/engines/readinessByPath'
import type { DeskNeighbours } from '../../src/lib/members/desk/neighbours'
import type { MembersNeighbours } from '../../src/lib/members/neighbours'
import { buildCursorEngineReadiness } from '../../src/lib/productCli/cursorReadiness'
import type { ProjectsNeighbours } from '../../src/lib/projects/neighbours'
import type { FileAccessNeighbours } from '../../src/lib/security/fileAccess/neighbours'
import type { ThreadNeighbours } from '../../src/lib/threads/neighbours'
import type { CliReadiness } from '../../src/types'

const noBrowserTools = { agentBrowserMcpServers: async () => [] }

export const noSecurityNeighbours: SecurityNeighbours = {
  voice: { noteFrontApp: async () => {} },
  browser: {
    isInAppBrowserWebContents: () => false,
    ownsPrivateSignInContents: () => false,
    permissionGate: { handle: () => false, isGranted: () => false },
    openPdfLinkInBrowser: () => false,
  },
  orb: { allowsNavigation: () => false, handlesExternal: () => false },
  computerUse: {
    permissionStatus: async () => ({ screenRecording: 'not-determined' }),
    askForAccess: () => {},
  },
  members: { findWorker: async () => undefined, switchAllOff: async () => {} },
  messages: { triggerPermission: async () => ({ ok: false, error: 'There is no Messages here.' }) },
}

export const noFileAccessNeighbours: FileAccessNeighbours = {
  projects: { readProjectsAsync: async () => [], safeProjectPathAsync: async () => null },
  members: { isOwnedMemberWorktreePath: async () => false },
  docs: { isMarkdownPath },
}

const notFound = readinessByPath('', { name: '', program: '', advice: '' })

const noEngines: CliReadiness = {
  claude: notFound,
  codex: notFound,
  cursor: buildCursorEngineReadiness({ env: {}, cursorApiKey: '', nuvroSignedIn: false }),
  devin: notFound,
  grok: notFound,
  antigravity: notFound,
  muse: notFound,
}

export const noAccountNeighbours: AccountNeighbours = {
  engines: { checkCliReadiness: () => noEngines, checkCliReadinessAsync: async () => noEngines },
  google: { beginChange: () => () => {} },
  browser: {
    closeAccountPindrellTabs: () => {},
    stopMacBrowserJobs: async () => {},
    syncMacBrowserJobs: async () => {},
  },
  notifications: { forgetPerson: () => {} },
  ambient: { endListening: () => {} },
  cloudFolders: { refresh: () => {} },
  projects: { safeProjectPathAsync: async () => null, fetchBusinessComputers: async () => [] },
  threads: { canUseLegacyChats: async () => false },
  achievements: {
    buildCareerXpProfile: async () => null,
    scorecards: {
      buildOperatorScorecard: async () => Promise.reject(new Error('No journal.')),
      writeOperatorScorecard: async () => '',
    },
  },
}

const noMemberRuns: MembersNeighbours['runs'] = {
  hasMemberRun: () => false,
  stopMemberLoopProcess: async () => ({ ok: true }),
  ensureMemberTickWatchesForProject: async () => {},
  projectMemberLoopStatus: async () => null,
}

export const noProjectsNeighbours: ProjectsNeighbours = {
  cloudFolders: { refresh: async () => {} },
  feed: { setupNew: async () => {} },
  tasks: { taskDiscoveryRoots: () => [] },
  folderSearch: { suggested: () => null, shouldSkipPath: () => true },
  members: noMemberRuns,
  runningWork: { of: async () => [] },
  notifications: { forgetProject: () => {} },
  google: { bind: async () => ({ ok: false, error: 'There is no Google here.' }) },
}

export const noAlwaysOn: MembersNeighbours['alwaysOn'] & DeskNeighbours['alwaysOn'] = {
  isMemberAlwaysOnArmed: () => false,
  runMemberAlwaysOnTick: async () => ({ ok: false, code: 'off' }),
  rearmProjectMemberAlwaysOnLoops: async () => {},
  projectMemberAlwaysOnStatus: async () => null,
  switchOff: async () => {},
}

export const noMembersNeighbours: MembersNeighbours = {
  runs: noMemberRuns,
  alwaysOn: noAlwaysOn,
  homePlayer: { stopWarmProcess: async () => {} },
}

export const noThreadNeighbours: ThreadNeighbours = {
  projects: { projectFolder: async () => null },
  members: {
    ...noMemberRuns,
    backfillMemberDeskThread: async () => false,
    mirrorMemberThreadBestEffort: async () => {},
    removeMemberMirror: async () => {},
    refreshSavedMemberChoice: async () => {},
    scheduleMemberThreadCompaction: () => {},
  },
  notifications: { forgetChat: () => {} },
  checkpoints: { remove: async () => {} },
  codex: { refreshSavedChatGoals: async thread => thread, refreshSavedFleet: async thread => thread },
}

export const noEngineNeighbours: EngineNeighbours = {
  browser: noBrowserTools,
  apps: { activePersona: async () => '' },
  threads: { recordChatGoalUpdates: async () => {} },
  models: { lastCatalogEngineIds: () => [] },
}

export const noAcpNeighbours: AcpNeighbours = {
  browser: noBrowserTools,
  models: { recordClaudeLiveModels: async () => {}, recordAntigravityLiveModels: async () => {} },
  cloudComputer: {
    wakeComputer: async () => ({ ok: false }),
    cloudSession: () => Promise.reject(new Error('There is no cloud computer here.')),
    withCloudNote: message => message,
  },
  members: { withMemberBriefing },
}
