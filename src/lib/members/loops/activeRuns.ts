/**
 * The runs of members in this application, whoever started them. A member does one thing at a time: whoever starts a run
 * takes the member first, before anything that could wait; `startWork.ts` lets it go.
 */
import { randomBytes } from 'node:crypto'
import { resolve } from 'node:path'
import { ignoreFailure } from '../../base/async/outcomes'
import { memberOperateKey } from '../identity'

export type MemberRunKind =
  /** The tool's own loop, which rests between its ticks. */
  | 'loop'
  | 'keepWorking'
  /** Something that the ambient service has heard. */
  | 'job'
  /** One piece of work on the person's word. */
  | 'tick'
  /** One piece of work on another teammate's word. */
  | 'handoff'

/** The person sees a member with one of these as awake. */
export const LASTING: readonly MemberRunKind[] = ['loop', 'keepWorking', 'job']
const EVERY: readonly MemberRunKind[] = [...LASTING, 'tick', 'handoff']

/** Which runs must end first. Only a `tick`, which a person starts, may begin during a `loop`. */
const WAITS_FOR: Record<MemberRunKind, readonly MemberRunKind[]> = {
  loop: LASTING,
  keepWorking: EVERY,
  job: EVERY,
  tick: EVERY.filter(kind => kind !== 'loop'),
  handoff: EVERY,
}

const ID_PREFIX: Record<MemberRunKind, string> = {
  loop: 'member',
  keepWorking: 'member',
  job: 'ambient',
  tick: 'operate',
  handoff: 'member',
}

export interface MemberRun {
  runId: string
  kind: MemberRunKind
  root: string
  slug: string
  startedAt: number
  /** Not there yet while the start is prepared. */
  child?: { pid?: number; kill(signal: 'SIGTERM'): unknown }
  /** Of a job. */
  taskId?: string
  /** The member is free again. */
  end(): void
}

type Wanted = Pick<MemberRun, 'kind' | 'root' | 'slug' | 'taskId'>

export type ActiveRuns = ReturnType<typeof createActiveRuns>

export function createActiveRuns() {
  const runs = new Set<MemberRun>()
  const waiting = new Map<Wanted, (run: MemberRun | null) => void>()

  const runsOf = (root: string, slug: string) => {
    const key = keyOf(root, slug)
    return [...runs].filter(run => keyOf(run.root, run.slug) === key)
  }

  /** The member's run of one of these kinds. With an id, only that run counts. */
  const find = (
    root: string,
    slug: string,
    { kinds = EVERY, runId = '' }: { kinds?: readonly MemberRunKind[]; runId?: string } = {},
  ): MemberRun | undefined =>
    runsOf(root, slug).find(run => kinds.includes(run.kind) && (!runId || run.runId === runId))

  /** What a run of this kind would have to wait for. */
  const inTheWayOf = (kind: MemberRunKind, root: string, slug: string) =>
    find(root, slug, { kinds: WAITS_FOR[kind] })

  /** Undefined if a run is in its way. */
  function take(wanted: Wanted): MemberRun | undefined {
    const { kind, root, slug } = wanted
    if (inTheWayOf(kind, root, slug)) return undefined
    const run: MemberRun = {
      ...wanted,
      runId: newMemberRunId(kind, slug),
      startedAt: Date.now(),
      end() {
        if (runs.delete(run)) admit()
      },
    }
    runs.add(run)
    return run
  }

  /** Begins waiting work, the oldest first. */
  function admit(): void {
    for (const [wanted, begin] of waiting) {
      const run = take(wanted)
      if (run && waiting.delete(wanted)) begin(run)
    }
  }

  return {
    find,
    inTheWayOf,
    take,

    /** As soon as the member is free. Null when a stop or the application's end comes first. */
    takeInTurn: (wanted: Wanted): Promise<MemberRun | null> =>
      new Promise(begin => {
        waiting.set(wanted, begin)
        admit()
      }),

    /** Whatever the member does is told to end, and work that still waits for its turn doesn't begin any more. */
    stop(root: string, slug: string): void {
      for (const [wanted, begin] of waiting)
        if (keyOf(wanted.root, wanted.slug) === keyOf(root, slug) && waiting.delete(wanted)) begin(null)
      for (const { child } of runsOf(root, slug)) child?.kill('SIGTERM')
    },

    byId: (runId: string): MemberRun | undefined => [...runs].find(run => run.runId === runId),
    all: (): MemberRun[] => [...runs],

    /** They stay listed: their own ends still write down how they went. */
    stopAll(): void {
      for (const begin of waiting.values()) begin(null)
      waiting.clear()
      for (const { child } of runs) ignoreFailure(() => child?.kill('SIGTERM'))
    },
  }
}

export const newMemberRunId = (kind: MemberRunKind, slug: string): string =>
  `${ID_PREFIX[kind]}_${slug}_${Date.now()}_${randomBytes(3).toString('hex')}`

const keyOf = (root: string, slug: string) => memberOperateKey(resolve(root), slug)
