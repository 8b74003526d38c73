/** How long the team chat takes to become usable. Each load of a window tells it at most once. */
import type { Bridge } from '../../../bridge/page'
import { finiteNumber } from '../../lib/base/json/fields'

const STAGES = ['workspace-config', 'active-project-threads', 'roster-ready', 'first-paint'] as const
const ROSTER_OUTCOMES = ['ok', 'retried', 'timed_out', 'failed']
const BUDGET_MS = 2000
/** Longer than both attempts to read a roster. */
const WATCHDOG_MS = 30_000
const MARK = 'team-chat:'

export type StartupStage = (typeof STAGES)[number]

export interface StartupNote {
  threadCount?: number
  rosterCount?: number
  rosterAttempts?: number
  rosterOutcome?: string
  cacheHit?: boolean
  rosterRequested?: boolean
  feedTruncated?: boolean
  viewMounted?: boolean
  snapshotTimedOut?: boolean
}

type Recorder = Pick<Bridge, 'recordTeamChatStartupTelemetry'>

export interface StartupNeeds {
  performanceApi: Pick<Performance, 'mark' | 'getEntriesByName'>
  visibility: () => string
}

export function createTeamChatStartup({ performanceApi, visibility }: StartupNeeds) {
  const teamChatStartupCounters = {
    threadCount: 0,
    rosterCount: 0,
    cacheHits: 0,
    rosterAttempts: 0,
    rosterOutcome: undefined as string | undefined,
    rosterRequested: false,
    feedTruncated: false,
    viewMounted: false,
    snapshotTimedOut: false,
  }
  let recorder: Recorder | undefined
  let isSent = false

  function noteTeamChatStartup(note: StartupNote): void {
    const counters = teamChatStartupCounters
    counters.threadCount += countOf(note.threadCount) ?? 0
    counters.rosterAttempts += countOf(note.rosterAttempts) ?? 0
    counters.rosterCount = countOf(note.rosterCount) ?? counters.rosterCount
    counters.rosterOutcome ??= ROSTER_OUTCOMES.find(known => known === note.rosterOutcome)
    if (note.cacheHit) counters.cacheHits++
    for (const flag of ['rosterRequested', 'feedTruncated', 'viewMounted', 'snapshotTimedOut'] as const)
      counters[flag] ||= note[flag] === true
  }

  const markOf = (stage: StartupStage) => performanceApi.getEntriesByName(MARK + stage)[0]

  /** The timeline's own zero, when the page began to load, is the start of every stage. */
  function measureTeamChatStartup() {
    const stages = STAGES.map(stage => {
      const mark = markOf(stage)
      return { stage, durationMs: mark ? Math.round(mark.startTime) : null }
    })
    const durations = stages.flatMap(({ durationMs }) => durationMs ?? [])
    const complete = durations.length === stages.length
    const totalMs = complete ? Math.max(...durations) : null
    const withinBudget = totalMs !== null && totalMs <= BUDGET_MS
    return { budgetMs: BUDGET_MS, complete, stages, totalMs, withinBudget }
  }

  function teamChatStartupPayload({ complete, stages, totalMs } = measureTeamChatStartup()) {
    return {
      ok: complete,
      totalMs: totalMs ?? undefined,
      stageMs: Object.fromEntries(stages.map(({ stage, durationMs }) => [stage, durationMs])),
      failedStage: stages.find(({ durationMs }) => durationMs === null)?.stage,
      visibilityState: visibility(),
      ...teamChatStartupCounters,
    }
  }

  function send(): void {
    if (isSent || !recorder) return
    isSent = true
    // Nothing depends on the line.
    recorder.recordTeamChatStartupTelemetry(teamChatStartupPayload()).catch(() => {})
  }

  function markTeamChatStage(stage: StartupStage): void {
    if (markOf(stage)) return
    performanceApi.mark(MARK + stage)
    if (measureTeamChatStartup().complete) send()
  }

  /** A window that stayed hidden, or showed another view, never painted this one: that is no stall. */
  function tellStall(): void {
    const { failedStage, rosterRequested, viewMounted, visibilityState } = teamChatStartupPayload()
    const hasBegun = rosterRequested || markOf('first-paint') !== undefined
    const couldPaint = viewMounted && visibilityState !== 'hidden'
    if (hasBegun && (failedStage !== 'first-paint' || couldPaint)) send()
  }

  /** Only a load that opens the team chat arms it; without that no line goes out. */
  function armTeamChatStartupWatchdog(bridge: Recorder, timeoutMs = WATCHDOG_MS): void {
    if (recorder) return
    recorder = bridge
    setTimeout(tellStall, timeoutMs)
  }

  return { noteTeamChatStartup, markTeamChatStage, measureTeamChatStartup, armTeamChatStartupWatchdog }
}

export const { noteTeamChatStartup, markTeamChatStage, armTeamChatStartupWatchdog } = createTeamChatStartup({
  performanceApi: performance,
  visibility: () => document.visibilityState,
})

function countOf(value: unknown): number | undefined {
  const number = finiteNumber(value)
  return number === null ? undefined : Math.max(0, Math.round(number))
}
