/**
 * Everything of ours that can be running, and how each of it ends. Whoever starts work enters it here, once; the
 * quit ends all of it, and the pruning of old turns asks here whether anybody still works on one.
 */
import { ignoreFailure } from '../../base/async/outcomes'

/** In the order in which a quit ends them. "turns" marks what serves chat turns. */
const WORK = {
  agentBrowserControl: 'service',
  cloudToolsControl: 'service',
  relayedCommands: 'service',
  terminals: 'service',
  orbServers: 'service',
  browserJobs: 'service',
  browserJobWindow: 'service',
  onDeviceModel: 'service',
  activeRequests: 'turns',
  cursorRuns: 'turns',
  warmClaude: 'turns',
  codex: 'turns',
  devin: 'turns',
  acp: 'turns',
  engineLogins: 'service',
  memberInboxes: 'service',
  memberOperates: 'service',
  missionRuns: 'service',
  feedHeartbeat: 'service',
  alwaysOnTimers: 'service',
  memberLoops: 'service',
  teamHubRuns: 'service',
  fixRuns: 'service',
} as const

type WorkName = keyof typeof WORK

export interface Service {
  /** Tells it to end and waits for nothing. A quit may call it twice. */
  end(): unknown
}

export interface TurnService extends Service {
  /** True as long as it works on this turn; such a turn can still be stopped, however old it is. */
  serves(requestId: string): boolean
}

export type RunningWork = ReturnType<typeof createRunningWork>

export function createRunningWork() {
  const entries = new Map<WorkName, Service | TurnService>()

  return {
    enter<Name extends WorkName>(
      name: Name,
      work: (typeof WORK)[Name] extends 'turns' ? TurnService : Service,
    ): void {
      entries.set(name, work)
    },

    serves: (requestId: string): boolean =>
      [...entries.values()].some(work => 'serves' in work && work.serves(requestId)),

    endAll(): void {
      for (const name of Object.keys(WORK) as WorkName[]) ignoreFailure(() => entries.get(name)?.end())
    },
  }
}
