/** What the account asks of other areas. `src/assembly/slots.ts` says who answers. */
import type { CliReadiness, ReadyComputer } from '../../types'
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
  notifications: {
    /** Puts away the notices of the person's mail, contacts and calendar. */
    forgetPerson(): void
  }
  ambient: {
    /** Switches the microphone off that the person has left on. */
    endListening(reason: 'signed_out'): void
  }
  cloudFolders: {
    /** Looks again which projects sync by themselves. */
    refresh(): void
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
