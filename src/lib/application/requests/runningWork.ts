/**
 * Everything of ours that can be running, and how each of it ends. Whoever starts work enters it here, once; the
 * quit ends all of it, and the pruning of old turns asks here whether anybody still works on one.
 */
import type { Project } from '../../../types'
import { ignoreFailure } from '../../base/async/outcomes'
import { within } from '../../base/async/within'

const LISTING_MS = 3000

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
  missionRuns: 'service',
  alwaysOnTimers: 'service',
  memberRuns: 'service',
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

/** Something at work that the person would miss. */
export interface RunningThing {
  /** As it stands in a list: "Basil’s work", "the reply in “Beans”". */
  what: string
  /** The page with which it ends, where it doesn't last as long as the application. */
  pageId?: number
  /** For what would go on without its project. Fails when it couldn't be ended. */
  end?(): unknown
}

/** With `project`, it also tells what would begin there by itself. */
export type ReadRunning = (project?: Project) => RunningThing[] | Promise<RunningThing[]>

export type RunningWork = ReturnType<typeof createRunningWork>

export function createRunningWork() {
  const entries = new Map<WorkName, Service | TurnService>()
  const readers: ReadRunning[] = []

  return {
    enter<Name extends WorkName>(
      name: Name,
      work: (typeof WORK)[Name] extends 'turns' ? TurnService : Service,
    ): void {
      entries.set(name, work)
    },

    /** How one kind of work gets into the list of what the person would miss. */
    listWith(read: ReadRunning): void {
      readers.push(read)
    },

    /** For the question before an end. What can't be read in time is left out. */
    async list(project?: Project): Promise<RunningThing[]> {
      const lists = readers.map(async read => read(project))
      const read = await Promise.allSettled(lists.map(list => within(LISTING_MS, list)))
      return read.flatMap(list => (list.status === 'fulfilled' && list.value) || [])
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
