/** A pain is one kind of failure, scored by its frequency and its effect, without manual labels. */

import { DAY_MS } from '../../base/durations'
import type { Fields } from '../../base/json/fields'
import { count } from '../../base/lists'
import { percentile } from '../../base/statistics'

export const RECENT_DAYS = 2
export const GATE_SOURCE = 'gate sweep'
/** From this many affected events on, the volume is 1. */
const VOLUME_FULL = 50

/** Numbers that a fix must not worsen, so that it can't succeed by dropping good data. */
export interface Guard {
  name: string
  /** A field's name determines how it is compared: see `handoff/judgement.ts`. */
  value: Record<string, number | null>
  rule: string
}

interface Description {
  id: string
  title: string
  /** The slug of a member of the application's own team. */
  owner: string
  /** Counts and short sanitized error classes, never text that a person wrote. */
  evidence: Fields
  guard: Guard
  firstCheck: string
  source: string
}

/** A detector's description of one kind of failure. */
export interface Finding extends Description {
  events: number
  /** Null if the log records only failures. */
  opportunities: number | null
  impact: number
  basis: string
  /** The times of the failures. */
  times: number[]
  /** The times at which the failure could have happened. If undefined, it always can. */
  exposure?: number[]
  proofNeeds?: string
}

export interface Pain extends Description {
  score: number
  frequency: {
    events: number
    opportunities: number | null
    rate: number | null
    volume: number
    last24h: number
    prev24h: number
  }
  impact: { value: number; basis: string }
  lastSeen: string | null
  daysSinceLast: number | null
  active: boolean
  /** The failure hasn't happened lately, but couldn't have happened either. */
  unobserved: boolean
  /** Set if new evidence requires an action of a person. */
  proofNeeds: string | null
}

export const isViewIncident = (painId: string): boolean => painId.startsWith('view.incident.')

export function buildPain(finding: Finding, now: number): Pain {
  const { events, opportunities, times, exposure } = finding
  const volume = Math.min(1, events / VOLUME_FULL)
  const rate = opportunities ? Math.min(1, events / opportunities) : null
  const impact = threeDecimals(clamp(finding.impact, 0, 1))

  const within = (days: number, end: number) => (time: number) => time > end - days * DAY_MS && time <= end
  const lastSeen = percentile(times, 1)
  const isRecent = lastSeen !== null && now - lastSeen <= RECENT_DAYS * DAY_MS
  const isExposed = exposure?.some(within(RECENT_DAYS, now)) ?? true

  return {
    id: finding.id,
    title: finding.title,
    owner: finding.owner,
    score: Math.round(100 * impact * (rate === null ? volume : 0.5 * rate + 0.5 * volume)),
    frequency: {
      events,
      opportunities,
      rate: rate && threeDecimals(rate),
      volume: threeDecimals(volume),
      last24h: count(times, within(1, now)),
      prev24h: count(times, within(1, now - DAY_MS)),
    },
    impact: { value: impact, basis: finding.basis },
    lastSeen: lastSeen === null ? null : new Date(lastSeen).toISOString(),
    daysSinceLast: lastSeen === null ? null : Math.round(((now - lastSeen) / DAY_MS) * 10) / 10,
    // No failures mean that it is fixed only if it could still have happened.
    active: isRecent || (lastSeen !== null && !isExposed),
    unobserved: !isRecent && !isExposed,
    evidence: finding.evidence,
    guard: finding.guard,
    firstCheck: finding.firstCheck,
    source: finding.source,
    proofNeeds: finding.proofNeeds ?? null,
  }
}

/** 0.1 within the budget, 0.5 at ten times and 1 at a hundred times the budget. */
export const latencyImpact = (ms: number | null, budgetMs: number): number =>
  ms !== null && ms > 0 ? clamp(Math.log10(ms / budgetMs) / 2, 0.1, 1) : 0.1

export const threeDecimals = (value: number): number => Math.round(value * 1000) / 1000

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
