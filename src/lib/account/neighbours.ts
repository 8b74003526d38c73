/**
 * What the account layer asks of other areas. As long as an area isn't there, its entry of `noNeighbours` answers that
 * nothing is known or nothing is to be done; the main entry replaces the entry when the area exists.
 */
import type { CliReadiness, EngineReadiness, ReadyComputer } from '../../types'
import type { MainConfig } from './configuration'
import type { NuvroCredentials } from './credentials'
import type { Achievements } from './currentOperator'

export interface AccountNeighbours {
  engines: {
    /** What is known without starting a program. */
    checkCliReadiness(): CliReadiness
    checkCliReadinessAsync(credentials?: NuvroCredentials): Promise<CliReadiness>
  }
  google: {
    /** Refuses Google requests until the function that it answers is called. */
    beginChange(): () => void
  }
  browser: {
    closeAccountPindrellTabs(): void
    /** Stops the jobs that the backend gives to this computer's browser, and tells it so. */
    stopMacBrowserJobs(): Promise<unknown>
    syncMacBrowserJobs(options: { recheck: boolean }): Promise<unknown>
  }
  projects: {
    /** The path of a registered project, or null. */
    safeProjectPathAsync(projectPath: string): Promise<string | null>
    fetchBusinessComputers(backendUrl: string, token: string): Promise<ReadyComputer[]>
  }
  threads: {
    canUseLegacyChats(config: MainConfig): Promise<boolean>
  }
  achievements: Achievements
}

const notLookedAt: EngineReadiness = {
  ok: false,
  status: 'unknown',
  command: '',
  detail: '',
  auth: null,
  authDetail: '',
}

/** The engines that nobody has looked for. */
export const noEngines: CliReadiness = {
  claude: notLookedAt,
  codex: notLookedAt,
  cursor: {
    ok: false,
    sdkRuntime: 'signed_out',
    command: '',
    detail: '',
    operatorDetail: '',
    usesBackendKey: false,
  },
  devin: notLookedAt,
  grok: notLookedAt,
  antigravity: notLookedAt,
  muse: notLookedAt,
}

export const noNeighbours: AccountNeighbours = {
  engines: { checkCliReadiness: () => noEngines, checkCliReadinessAsync: async () => noEngines },
  google: { beginChange: () => () => {} },
  browser: {
    closeAccountPindrellTabs: () => {},
    stopMacBrowserJobs: async () => {},
    syncMacBrowserJobs: async () => {},
  },
  projects: { safeProjectPathAsync: async () => null, fetchBusinessComputers: async () => [] },
  threads: { canUseLegacyChats: async () => false },
  achievements: { buildCareerXpProfile: async () => null, scorecards: null },
}
