/**
 * Everything of ours that can be running, and how each of it ends. Whoever starts work enters it here, once; the
 * quit ends all of it, and the pruning of old turns asks here whether anybody still works on one.
 */
import { ignoreFailure } from '../../base/async/outcomes'

/** In the order in which a quit ends them. "upkeep" starts work by itself; "turns" marks what serves chat turns. */
const WORK = {
  cloudFolderSync: 'upkeep',
  lookWatch: 'upkeep',
  fixRuns: 'upkeep',
  feedHeartbeat: 'upkeep',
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
  alwaysOnTimers: 'service',
  memberLoops: 'service',
  teamHubRuns: 'service',
} as const

type WorkName = keyof typeof WORK

const names = Object.keys(WORK) as WorkName[]

export interface Service {
  /** Tells it to end and waits for nothing. A quit calls it more than once. */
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

    /** Comes first in a quit, so that nothing new begins while the rest is ended. */
    endUpkeep: () => end(names.filter(name => WORK[name] === 'upkeep')),

    endAll: () => end(names),
  }

  function end(named: WorkName[]): void {
    for (const name of named) ignoreFailure(() => entries.get(name)?.end())
  }
}
