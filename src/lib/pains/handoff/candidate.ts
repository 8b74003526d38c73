/** Chooses the next pain to hand over. View incidents have a separate slot beside regular pains. */
import { FALLBACK_OWNER } from '../detectors/detector'
import { isViewIncident } from '../finder/pain'
import type { PainReport, RankedPain } from '../finder/report'
import { type Handoff, isOpen } from './handoffState'

export const DAILY_CAP = 6
const MAX_OPEN = 6
const MIN_SCORE = 10

export type Candidate = RankedPain & { routedFrom?: string }

export interface Choice {
  candidate: Candidate | null
  /** Why there is no candidate. */
  reason: string | null
  skipped: { id: string; why: string }[]
}

export function pickCandidate(
  report: PainReport,
  handoffs: Handoff[],
  canRun: (slug: string) => boolean,
): Choice {
  const regular = handoffs.filter(({ painId }) => !isViewIncident(painId))
  const views = handoffs.filter(({ painId }) => isViewIncident(painId))
  const isOfToday = ({ filedDate }: Handoff) => filedDate === report.date
  const regularLimit = firstThatHolds({
    daily_cap: regular.filter(isOfToday).length >= DAILY_CAP,
    max_open: regular.filter(isOpen).length >= MAX_OPEN,
  })
  const viewLimit = firstThatHolds({
    view_incident_open: views.some(isOpen),
    view_incident_daily_cap: views.some(isOfToday),
  })

  function whyNot(pain: RankedPain, owner: string | undefined): string | null {
    const isRegular = !isViewIncident(pain.id)
    const earlier = handoffs.filter(({ painId }) => painId === pain.id)
    return (
      quietReason(pain) ??
      (isRegular ? regularLimit : viewLimit) ??
      firstThatHolds({
        score_too_low: isRegular && pain.score < MIN_SCORE,
        already_open: earlier.some(isOpen),
        fixed_since_report: earlier.some(({ provenAt = '' }) => provenAt >= report.generatedAt),
        owner_not_on_team: !owner,
        owner_busy: isRegular && regular.some(handoff => isOpen(handoff) && handoff.owner === owner),
        needs_a_person_to_prove: Boolean(pain.proofNeeds),
      })
    )
  }

  const skipped: Choice['skipped'] = []
  const none = (reason: string) => ({ candidate: null, reason, skipped })
  const active = report.pains.filter(pain => pain.active)
  if (regularLimit && (viewLimit || !active.some(({ id }) => isViewIncident(id)))) return none(regularLimit)
  if (active.length === 0) return none('no_active_pain')

  for (const pain of active) {
    const owner = [pain.owner, FALLBACK_OWNER].find(canRun)
    const why = whyNot(pain, owner)
    if (why) skipped.push({ id: pain.id, why })
    else {
      const routing = owner !== pain.owner && { owner: FALLBACK_OWNER, routedFrom: pain.owner }
      return { candidate: { ...pain, ...routing }, reason: null, skipped }
    }
  }
  return none(regularLimit ?? 'nothing_eligible')
}

const quietReason = ({ trend: { direction, last24h, prev24h } }: RankedPain) =>
  firstThatHolds({
    quiet: direction === 'quiet',
    trending_down_hard: direction === 'down' && last24h <= prev24h / 2,
  })

const firstThatHolds = (reasons: Record<string, boolean>) =>
  Object.keys(reasons).find(name => reasons[name]) ?? null
