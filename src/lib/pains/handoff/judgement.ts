/**
 * Verifies a landed fix. The pain's score must fall, and not because rows were dropped, got another id or no longer
 * arrive.
 */

import { DAY_MS } from '../../base/durations'
import { numberOf, textOf } from '../../base/json/fields'
import type { JudgeContext } from '../finder/analysis'
import { type Guard, isViewIncident, type Pain } from '../finder/pain'
import type { Handoff } from './handoffState'

const FELL_RATIO = 0.8
const PROOF_DAYS = 7
const LIVE_COUNT_FLOOR = 0.5
const RATIO_SLACK = 0.05

export interface Judgement {
  outcome: 'proven' | 'reopened' | 'waiting'
  guardHeld: boolean
  fell: boolean
  baselineScore: number
  /** 0 if the pain is gone. */
  score: number
  /** The score of the period before the filing, computed by the current detectors. */
  sameWindowScore: number | null
  reasons: string[]
  notes: string[]
}

type DropRule = (kind: 'count' | 'ratio' | null, before: number, after: number | null) => boolean

/** For the same rows with new code, in which a lower count means that rows were dropped. */
const dropsInSameWindow: DropRule = (kind, before, after) =>
  kind === 'count' && (after === null || after < before)

/** For new rows, whose counts may vary. */
const dropsInLiveWindow: DropRule = (kind, before, after) =>
  kind === 'count'
    ? before > 0 && (after === null || after < before * LIVE_COUNT_FLOOR)
    : kind === 'ratio' && after !== null && after < before - RATIO_SLACK

/** Without `hasDeadline`, a score that doesn't fall may wait for ever. */
export async function judgeHandoff(
  handoff: Handoff,
  judge: JudgeContext,
  at: number,
  { hasDeadline = true } = {},
): Promise<Judgement> {
  const { painId, baseline, landedAt } = handoff
  const pains = await judge.analyzeAt(at)
  const live = pains.find(({ id }) => id === painId)
  const renamed = !live && lookalikesIn(pains, handoff)
  const { sameWindowScore, notes, ...filingDay } = await checkFilingWindow(handoff, judge)
  const reasons = [
    ...(renamed
      ? [`${painId} disappeared but ${renamed} appeared from the same log, so the pain may have been renamed`]
      : []),
    ...filingDay.reasons,
    ...(live ? guardDrops(baseline.guard, live.guard, dropsInLiveWindow) : []).map(
      drop => `${drop} on the live window, so rows may have stopped arriving or moved to another kind`,
    ),
  ]

  const score = live?.score ?? 0
  const guardHeld = reasons.length === 0
  const fell = score <= FELL_RATIO * baseline.score
  const verdict = (outcome: Judgement['outcome']): Judgement => ({
    outcome,
    guardHeld,
    fell,
    baselineScore: baseline.score,
    score,
    sameWindowScore,
    reasons,
    notes,
  })

  if (!guardHeld) return verdict('reopened')
  if (fell) {
    const since = Date.parse(landedAt ?? baseline.generatedAt)
    if (!isViewIncident(painId) || judge.viewOpenedAfter(textOf(baseline.evidence.view), since, at))
      return verdict('proven')
    notes.push('Waiting for the affected view to open again after the fix.')
    return verdict('waiting')
  }
  const days = landedAt ? Math.floor((at - Date.parse(landedAt)) / DAY_MS) : 0
  if (!(hasDeadline && days >= PROOF_DAYS)) return verdict('waiting')
  reasons.push(
    `the score did not fall: ${baseline.score} at filing, ${score} now, ${days} days after the fix landed`,
  )
  return verdict('reopened')
}

async function checkFilingWindow(handoff: Handoff, judge: JudgeContext) {
  const { painId, baseline } = handoff
  const found: Pick<Judgement, 'sameWindowScore' | 'reasons' | 'notes'> = {
    sameWindowScore: null,
    reasons: [],
    notes: [],
  }
  const filedAt = Date.parse(baseline.generatedAt)
  const isInLog = judge.coverageFrom !== null && judge.coverageFrom <= filedAt - baseline.windowDays * DAY_MS
  if (!isInLog)
    return {
      ...found,
      notes: ['the filing-day window is no longer in the log, so the same-window check was skipped'],
    }

  const pains = await judge.analyzeAt(filedAt)
  const pain = pains.find(({ id }) => id === painId)
  if (!pain) {
    const renamed = lookalikesIn(pains, handoff)
    const fate = renamed
      ? `is now reported as ${renamed}, so the score fell by renaming`
      : 'no longer exists, so its rows were excluded rather than fixed'
    return { ...found, reasons: [`on the filing-day window ${painId} ${fate}`] }
  }

  for (const drop of guardDrops(baseline.guard, pain.guard, dropsInSameWindow))
    found.reasons.push(`rows were excluded: on the filing-day window ${drop}`)
  if (pain.score < baseline.score)
    found.notes.push(
      `the scorer changed: the filing-day window now scores ${pain.score} instead of ${baseline.score}`,
    )
  return { ...found, sameWindowScore: pain.score }
}

/** New pains of the same owner from the same log, which may be this one under another id; empty if there are none. */
const lookalikesIn = (pains: Pain[], { painId, owner, baseline }: Handoff): string =>
  pains
    .filter(pain => pain.owner === owner && pain.source === baseline.source)
    .map(({ id }) => id)
    .filter(id => id !== painId && !baseline.painIds.includes(id))
    .join(', ')

const guardDrops = (filed: Guard, current: Guard, isDrop: DropRule): string[] =>
  Object.entries(filed.value).flatMap(([key, before]) => {
    const after = numberOf(current.value[key])
    if (before === null || !isDrop(kindOf(key, before), before, after)) return []
    return `guard "${filed.name}" ${key} fell from ${before} to ${after ?? 'missing'}`
  })

function kindOf(key: string, value: number) {
  if (/ms$/i.test(key)) return null
  if (/rate|share|kept/i.test(key) && value <= 1) return 'ratio'
  return Number.isInteger(value) ? 'count' : null
}
