/** The record in a day's `state.json`: what the lanes remember across the sessions of that day. */
import type { AmbientJob } from '../../../../types'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'

export const MAX_DEEP_IDEAS = 12

export interface DayState {
  date: string
  startedAt: string
  updatedAt: string
  music: MusicMemory
  lanes: {
    fast: Record<'lastHeard' | 'lastHeardAt' | 'lastSaid' | 'lastSaidAt', string>
    deep: Record<'engine' | 'model' | 'lastSaid' | 'lastSaidAt' | 'lastTickAt' | 'lastError', string> & {
      ticks: number
    }
  }
  ideas: Idea[]
  jobs: SavedJob[]
}

export interface MusicMemory {
  nowPlaying: { title: string; url: string; kind: 'play' | 'lesson'; paused: boolean } | null
  /** The video that the session last paused, resumed or opened. */
  activeUrl: string
  /** The video that a lesson interrupted. */
  resumeUrl: string
  lessonToken: string
  lessonStarted: number
  lastAction: { action: string; query?: string; at: string; outcome?: string; error?: string } | null
}

export interface Idea {
  title: string
  why: string
  lines: string[]
  sessionAt: string
}

/** Identified by `id` and `sessionAt` together. */
export interface SavedJob
  extends Pick<
    AmbientJob,
    | 'id'
    | 'title'
    | 'status'
    | 'outcomeId'
    | 'line'
    | 'probability'
    | 'taskId'
    | 'owner'
    | 'engine'
    | 'model'
    | 'estimateCredits'
    | 'actualCredits'
    | 'error'
    | 'taskStatus'
    | 'result'
    | 'proof'
    | 'completedAt'
    | 'artifacts'
  > {
  sessionAt: string
  notes?: string
  /** The proof that the task's plan requires instead of the usual one. */
  verify?: string
  effort?: string | null
  projectPath?: string
  missionId?: string
  waitingOn?: 'owner_busy' | 'owner_inactive' | 'capture_stopped'
  queuedAt?: string
  approvedAt?: string
  /** Since then the job counts against the session's cap. */
  claimedAt?: string
  delegatedAt?: string
  runFinishedAt?: string
  checkedAt?: string
}

export const defaultNightState = (date: string, at: string): DayState => ({
  date,
  startedAt: at,
  updatedAt: at,
  music: {
    nowPlaying: null,
    activeUrl: '',
    resumeUrl: '',
    lessonToken: '',
    lessonStarted: 0,
    lastAction: null,
  },
  lanes: {
    fast: { lastHeard: '', lastHeardAt: '', lastSaid: '', lastSaidAt: '' },
    deep: { engine: '', model: '', lastSaid: '', lastSaidAt: '', lastTickAt: '', ticks: 0, lastError: '' },
  },
  ideas: [],
  jobs: [],
})

/** Keeps unknown fields. Music isn't restored: no session controls a video of an earlier one. */
export function restoredState(fresh: DayState, saved: Fields): DayState {
  const lanes = recordOf(saved.lanes)
  return {
    ...fresh,
    ...saved,
    music: fresh.music,
    lanes: { fast: overlaid(fresh.lanes.fast, lanes.fast), deep: overlaid(fresh.lanes.deep, lanes.deep) },
    ideas: listOf<Idea>(saved.ideas)
      .filter(isRecord)
      .map(idea => overlaid<Idea>({ title: '', why: '', lines: [], sessionAt: '' }, idea)),
    jobs: listOf<SavedJob>(saved.jobs).filter(isRecord),
  }
}

export const jobsOfSession = ({ jobs }: DayState, sessionAt: string): SavedJob[] =>
  jobs.filter(job => sessionAt && job.sessionAt === sessionAt)

/** The jobs whose task can be followed, each once: a later copy replaces an earlier one. */
export const returnedJobs = (copies: readonly SavedJob[]): SavedJob[] => [
  ...new Map(
    copies
      .filter(job => job.taskId && job.projectPath && job.sessionAt)
      .map(job => [[job.projectPath, job.sessionAt, job.id, job.taskId].map(textOf).join('\n'), job]),
  ).values(),
]

/** All ideas of the day, to be ranked again, but only this session's jobs. */
export const stateForPrompt = (state: DayState, sessionAt: string): string =>
  JSON.stringify(
    {
      music: state.music,
      lanes: state.lanes,
      ideas: state.ideas.slice(0, MAX_DEEP_IDEAS).map(({ title, why }) => ({ title, why })),
      jobs: jobsOfSession(state, sessionAt).map(({ title, status, estimateCredits }) => ({
        title,
        status,
        estimateCredits,
      })),
    },
    null,
    1,
  )

/** Leaves out a saved field whose type differs from the fresh one's. */
function overlaid<Shape extends object>(fresh: Shape, saved: unknown): Shape {
  const known = recordOf(fresh)
  const fitting = Object.entries(recordOf(saved)).filter(
    ([field, value]) => !(field in known) || typeof value === typeof known[field],
  )
  return { ...fresh, ...Object.fromEntries(fitting) }
}
