/** What a finished run meant, and what a member who keeps working remembers of its runs. */
import { finiteNumber, hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { cleanText } from '../../members/roster/cleanFields'
import { endingOf } from '../receipt/tickEnding'

/** Stored as `keepWorking` in the member's row. */
export type KeepWorkingState = {
  /** Runs in a row without durable progress, failures included. Only shown: it never delays a run. */
  noProgressCount: number
  failStreak: number
  lastOutcomeKey: string
  lastOutcomeAt: string
  lastUsefulFingerprint: string | null
  pausedReason: string | null
  /** The requests open at the last run's start: one left out would count as new for ever. */
  steeringSeen: string[]
}

export interface KeepWorkingOutcome {
  kind: 'progress' | 'no_progress' | 'needs_you' | 'stopped'
  reason: string
  failed?: true
}

const NO_USEFUL_CHANGE: KeepWorkingOutcome = { kind: 'no_progress', reason: 'no_useful_change' }

export function keepWorkingStateOf(stored: unknown): KeepWorkingState {
  const record = recordOf(stored)
  const count = (value: unknown) => Math.max(0, finiteNumber(value) ?? 0)
  return {
    noProgressCount: count(record.noProgressCount),
    failStreak: count(record.failStreak),
    lastOutcomeKey: textOf(record.lastOutcomeKey),
    lastOutcomeAt: textOf(record.lastOutcomeAt),
    lastUsefulFingerprint: textOf(record.lastUsefulFingerprint) || null,
    pausedReason: textOf(record.pausedReason) || null,
    steeringSeen: listOf(record.steeringSeen).filter(hasText),
  }
}

/** Null for a receipt that says nothing about the work, such as one of a usage limit. */
export function keepWorkingOutcome(receipt: unknown): KeepWorkingOutcome | null {
  const run = recordOf(receipt)
  const { code, counts } = endingOf(run)
  if (code === 'nothing_changed') return NO_USEFUL_CHANGE
  if (!counts) return null
  const status = cleanText(run.status).toLowerCase()
  if (counts === 'progress') return { kind: counts, reason: status }
  const said = recordOf(run.early_exit).reason || run.ask || run.reason || run.stop || run.pause_reason
  const reason = cleanText(said || status)
  return counts === 'failed' ? { kind: 'no_progress', reason, failed: true } : { kind: counts, reason }
}

/** A run that leaves everything as the last one did is no progress, whatever it calls itself. */
export const effectiveKeepWorkingOutcome = (
  record: KeepWorkingState,
  outcome: KeepWorkingOutcome,
  fingerprint?: string,
): KeepWorkingOutcome =>
  outcome.kind === 'progress' && fingerprint && fingerprint === record.lastUsefulFingerprint
    ? NO_USEFUL_CHANGE
    : outcome

export function applyKeepWorkingOutcome(
  record: KeepWorkingState,
  outcome: KeepWorkingOutcome,
  observedAt: string,
  { fingerprint = '', steeringItems }: { fingerprint?: string; steeringItems: readonly string[] },
): KeepWorkingState {
  const { kind, failed, ...effective } = effectiveKeepWorkingOutcome(record, outcome, fingerprint)
  const reason = cleanText(effective.reason) || kind
  const lastOutcomeKey = [kind, reason, fingerprint].join(':')
  if (record.lastOutcomeAt === observedAt && record.lastOutcomeKey === lastOutcomeKey) return record

  const observed = {
    ...record,
    lastOutcomeKey,
    lastOutcomeAt: observedAt,
    steeringSeen: [...new Set(steeringItems)],
    failStreak: failed ? record.failStreak + 1 : 0,
  }
  if (kind === 'needs_you' || kind === 'stopped') return { ...observed, pausedReason: reason }
  return {
    ...observed,
    noProgressCount: kind === 'progress' ? 0 : record.noProgressCount + 1,
    pausedReason: null,
    lastUsefulFingerprint: fingerprint || record.lastUsefulFingerprint,
  }
}
