/** What a window knows of its members' runs. The person's actions and the events of the runs both write it. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { withMember, without, withoutMember } from '../../../lib/base/records'
import { type MemberWorkCardEvent, reduceMemberWorkCard } from '../../../lib/members/workCard/workCard'
import type { MemberWorkCard, ProjectMemberLoopStatus } from '../../../types'
import { perWindow } from '../../frame/workbench/perWindow'
import { type MemberStream, memberStreamOf } from '../../members/memberStream'
import type { Projects } from '../../projects/projects'
import { memberActorId } from './actorId'
import { type TeamPanel, teamPanelOf } from './teamPanel'

const CLOSED_RUNS_KEPT = 200
const ACTIVITY_LINES_KEPT = 20
/** A run may print many lines a second. */
const ACTIVITY_GAP_MS = 2000

export interface ActivityLine {
  status: string
  text: string
  at: number
}

/** By actor id, unless it says otherwise. */
export interface MemberRunsState {
  /** Its loop runs. */
  awake: ReadonlySet<string>
  /** Its loop or a tick is going. */
  operating: ReadonlySet<string>
  /** A tick is being asked for. */
  starting: ReadonlySet<string>
  loopRunIds: Record<string, string>
  /** Runs that have ended: by run id, or by actor id for a run without one. */
  closedRuns: ReadonlySet<string>
  /** When the tick that is going began. */
  tickStarts: Record<string, number>
  /** Newest first. */
  activity: Record<string, ActivityLine[]>
}

export interface MemberRunsNeeds {
  bridge: Pick<Bridge, 'getProjectMemberLoopStatus'>
  projects: Pick<Projects, 'find'>
  panel: Pick<TeamPanel, 'findMember' | 'updateMember'>
  stream: Pick<MemberStream, 'memberCardsByKey' | 'showWorkCard'>
}

export type MemberRuns = ReturnType<typeof createMemberRuns>

export const memberRunsOf = perWindow(workbench =>
  createMemberRuns({
    bridge: workbench.bridge,
    projects: workbench.projects,
    panel: teamPanelOf(workbench),
    stream: memberStreamOf(workbench),
  }),
)

export function createMemberRuns({ bridge, projects, panel, stream }: MemberRunsNeeds) {
  const state = createStore<MemberRunsState>(() => ({
    awake: new Set(),
    operating: new Set(),
    starting: new Set(),
    loopRunIds: {},
    closedRuns: new Set(),
    tickStarts: {},
    activity: {},
  }))
  const statusReads = new Map<string, { isOutdated: boolean; done?: Promise<void> }>()

  const mark = (set: 'awake' | 'operating' | 'starting', actorId: string, isIn: boolean) =>
    state.setState(known => ({ [set]: (isIn ? withMember : withoutMember)(known[set], actorId) }))

  const put = <Field extends 'loopRunIds' | 'tickStarts' | 'activity'>(
    field: Field,
    key: string,
    value?: MemberRunsState[Field][string],
  ) =>
    state.setState(known => ({
      [field]: value ? { ...known[field], [key]: value } : without<unknown>(known[field], key),
    }))

  const cardOf = (projectId: string, slug: string) =>
    stream.memberCardsByKey.getState()[`${projectId}:${slug}`]
  const setCard = (projectId: string, slug: string, card: MemberWorkCard) =>
    stream.showWorkCard(projectId, { ...card, slug })

  /** Every step of a run asks for this. One read at a time, and one more for all later requests. Never rejects. */
  async function refreshStatus(projectId: string, slug: string): Promise<void> {
    const actorId = memberActorId(projectId, slug)
    const read = statusReads.get(actorId) ?? { isOutdated: true }
    statusReads.set(actorId, read)
    read.isOutdated = true
    read.done ??= (async () => {
      while (read.isOutdated) {
        read.isOutdated = false
        await readStatus(projectId, slug)
      }
      statusReads.delete(actorId)
    })()
    return read.done
  }

  async function readStatus(projectId: string, slug: string): Promise<void> {
    const path = projects.find(projectId)?.path
    const answer = path
      ? await bridge.getProjectMemberLoopStatus(path, slug).catch(() => undefined)
      : undefined
    const shown = panel.findMember(projectId, slug)?.loopStatus
    // After a failed read the status stays, but nobody works in a project that has gone.
    if (!answer || (!answer.ok && !shown?.running)) return
    const loopStatus = answer.loopStatus ?? null
    if (JSON.stringify(loopStatus) !== JSON.stringify(shown))
      panel.updateMember(projectId, slug, { loopStatus })
  }

  return {
    state,
    mark,
    cardOf,
    setCard,
    refreshStatus,
    /** Without a value, the entry goes. */
    setLoopRunId: (actorId: string, runId?: string) => put('loopRunIds', actorId, runId),
    setTickStart: (actorId: string, startedAt?: number) => put('tickStarts', actorId, startedAt),

    closeRun: (runKey: string) =>
      state.setState(({ closedRuns }) => ({
        closedRuns: new Set([...closedRuns, runKey].slice(-CLOSED_RUNS_KEPT)),
      })),
    reopenRun: (runKey: string) =>
      state.setState(({ closedRuns }) => ({ closedRuns: withoutMember(closedRuns, runKey) })),

    /** Answers the changed card. */
    changeCard(projectId: string, slug: string, event: MemberWorkCardEvent): MemberWorkCard {
      const card = reduceMemberWorkCard(cardOf(projectId, slug), event)
      setCard(projectId, slug, card)
      return card
    },

    markAsleep: (projectId: string, slug: string) =>
      panel.updateMember(projectId, slug, {
        loopStatus: memberAsleepLoopStatus(slug, panel.findMember(projectId, slug)?.loopStatus),
      }),

    recordActivity(actorId: string, status: string, text: string, { force = false } = {}): void {
      const lines = state.getState().activity[actorId] ?? []
      const [last] = lines
      const at = Date.now()
      const addsLittle =
        last && (last.text === text || (last.status === status && at - last.at < ACTIVITY_GAP_MS))
      if (force || !addsLittle)
        put('activity', actorId, [{ status, text, at }, ...lines].slice(0, ACTIVITY_LINES_KEPT))
    },
  }
}

/** The status to show after a member was put to sleep, until it is read again. */
export const memberAsleepLoopStatus = (
  slug: string,
  current?: ProjectMemberLoopStatus | null,
): ProjectMemberLoopStatus => ({
  ...NOTHING_KNOWN,
  ...current,
  state: 'ready',
  now: 'Asleep - tap Wake when you want another run.',
  blocker: null,
  nextWakeAt: null,
  wakeNextCommand: null,
  leaseStatus: 'stopped',
  running: false,
  safeStop: current?.safeStop || `nuvro member loop ${slug} --stop --json`,
  startCommand: current?.startCommand || `nuvro member loop ${slug} --minutes 10 --interval 60 --json`,
  statusCommand: current?.statusCommand || `nuvro member loop ${slug} --status --json`,
})

const NOTHING_KNOWN = {
  goal: null,
  proof: null,
  lastWakeAt: null,
  receiptPath: null,
  tuskelEvent: null,
  tuskelFeedPath: null,
  wakeDecision: null,
  wakeReason: null,
  wakeReceiptPath: null,
  selfImprovementProof: null,
  nextRunImprovement: null,
  reflection: null,
  merge: null,
  lastWorkUpdate: null,
}
