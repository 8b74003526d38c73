/** All that the windows know of ambient listening, made anew for every push. */
import type { AmbientJob, AmbientReview, NightModeStatus } from '../../../types'
import { listOf } from '../../base/json/fields'
import { type DayState, jobsOfSession, MAX_DEEP_IDEAS, returnedJobs, type SavedJob } from './day/dayState'
import type { DayStore } from './day/dayStore'
import type { Lanes } from './lanes'
import type { Lasting } from './session'

export interface StatusSources {
  lanes: Lanes
  day: DayStore
  lasting: Lasting
  review: AmbientReview | null
  savedJobs: readonly SavedJob[]
}

export function snapshot({
  lanes,
  day: { folder, state },
  lasting,
  review,
  savedJobs,
}: StatusSources): NightModeStatus {
  const { session } = lanes
  const { preset, privateMode, mic, wakeWords, fastEngine, deep } = session.settings
  const thought = state.lanes.deep
  return {
    ok: true,
    state: session.state,
    preset,
    privateMode,
    mind: { cards: lanes.privateLane.cards() },
    quiet: lanes.night.quietAt(),
    pid: lanes.listener.pid(),
    dir: folder?.dir ?? null,
    date: folder?.date ?? null,
    livePath: folder?.live ?? null,
    ideasPath: folder?.ideas ?? null,
    startedAt: session.startedAt || null,
    mic,
    wakeWords,
    linesHeard: session.linesHeard,
    answers: lanes.fast.count(),
    creditsSpent: lanes.cloud.creditsSpent(),
    fastEngine,
    speaking: lanes.speaker.isSpeaking(),
    speechId: lasting.speechId,
    interruption: { ready: lasting.isMonitorReady, error: lanes.monitorError() },
    lastAnswerAt: lanes.fast.lastAt(),
    error: session.lastError || null,
    review: privateMode ? null : review,
    judge: lanes.judge.status(),
    ambient: ambientSnapshot(lanes, state, savedJobs),
    deep: {
      engine: deep.isEnabled ? deep.engine : 'off',
      model: deep.isEnabled ? deep.model : null,
      effort: deep.isEnabled ? deep.effort : null,
      cadenceMs: deep.cadenceMs,
      running: lanes.deep.isRunning(),
      ticks: thought.ticks,
      lastTickAt: thought.lastTickAt || null,
      lastSaid: thought.lastSaid || null,
    },
  }
}

function ambientSnapshot(
  lanes: Lanes,
  state: DayState,
  savedJobs: readonly SavedJob[],
): NightModeStatus['ambient'] {
  const { startedAt } = lanes.session
  // Without a start, the loaded day may be a private session's, whose answers must not reach a chat.
  const { fast, deep }: Partial<DayState['lanes']> = startedAt ? state.lanes : {}
  return {
    lastLines: lanes.lines.lastLines(),
    ideas: state.ideas
      .filter(({ sessionAt }) => startedAt && sessionAt === startedAt)
      .slice(0, MAX_DEEP_IDEAS)
      .map(({ title, why }) => ({ title, why: why.slice(0, 200) })),
    fast: {
      heard: fast?.lastHeard ?? '',
      heardAt: fast?.lastHeardAt ?? '',
      said: fast?.lastSaid ?? '',
      saidAt: fast?.lastSaidAt ?? '',
    },
    deepSaid: { text: deep?.lastSaid ?? '', at: deep?.lastSaidAt ?? '' },
    answerItems: [...lanes.answerItems],
    creditsSpent: lanes.cloud.creditsSpent(),
    autoActions: lanes.actions.list(),
    jobUpdates: returnedJobs([...savedJobs, ...state.jobs]).map(job => ({ ...job, approvalRequired: false })),
    jobs: jobsOfSession(state, startedAt).map(shownJob),
    mic: lanes.tail.health(),
  }
}

const NULL_WHEN_MISSING = [
  ...['taskId', 'probability', 'owner', 'engine', 'model', 'estimateCredits', 'actualCredits'],
  ...['error', 'taskStatus', 'result', 'proof', 'completedAt'],
] as (keyof SavedJob)[]

const shownJob = (job: SavedJob): AmbientJob => ({
  ...Object.fromEntries(NULL_WHEN_MISSING.map(field => [field, job[field] ?? null])),
  id: job.id,
  title: job.title,
  status: job.status,
  outcomeId: job.outcomeId,
  line: job.line ?? '',
  approvalRequired: job.status === 'needs_user' && !job.delegatedAt,
  artifacts: listOf(job.artifacts),
})
