import { isRecord } from '../../lib/base/json/json'
import type { TelemetryFields } from '../../lib/telemetry/logTelemetry'
import { choice, count, flag } from './shaping'

const stages = ['workspace-config', 'active-project-threads', 'roster-ready', 'first-paint'] as const
const visibilityStates = ['visible', 'hidden', 'prerender', 'unloaded'] as const
const rosterOutcomes = ['ok', 'retried', 'timed_out', 'failed'] as const

/** The duration of each stage until the team chat was ready. */
export function teamChatStartupFields(sent: Record<string, unknown>): TelemetryFields {
  const stageMs = isRecord(sent.stageMs) ? sent.stageMs : {}
  return {
    ok: flag(sent.ok),
    totalMs: count(sent.totalMs, null),
    stageMs: Object.fromEntries(stages.map(stage => [stage, count(stageMs[stage], null)])),
    failedStage: choice(stages, sent.failedStage, null),
    threadCount: count(sent.threadCount, null),
    rosterCount: count(sent.rosterCount, null),
    cacheHits: count(sent.cacheHits, 0),
    feedTruncated: flag(sent.feedTruncated),
    viewMounted: flag(sent.viewMounted),
    visibilityState: choice(visibilityStates, sent.visibilityState, null),
    rosterRequested: flag(sent.rosterRequested),
    rosterAttempts: count(sent.rosterAttempts, 0),
    rosterOutcome: choice(rosterOutcomes, sent.rosterOutcome, null),
    snapshotTimedOut: flag(sent.snapshotTimedOut),
  }
}
