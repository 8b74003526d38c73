/** The answer of every call of the handoff: the state of all handoffs, and how often a person had to act. */

import { DAY_MS } from '../../base/durations'
import { count } from '../../base/lists'
import { sum } from '../../base/statistics'
import { type Handoff, type HandoffState, isOpen, type StepIn } from './handoffState'

/** The lists hold ids of handoffs. */
export interface PassEvents {
  prLookup?: 'ok' | 'unavailable' | null
  reviewsRouted?: string[]
  proven?: string[]
  reopened?: string[]
  waiting?: string[]
  autoMerged?: string[]
  moved?: string[]
  filedAll?: string[]
  /** The first entry of `filedAll`. */
  filed?: string | null
  /** Pains that weren't handed over. */
  skipped?: { id: string; why: string }[]
  /** Why no more were filed. */
  reason?: string | null
}

/** What the call did, or why it did nothing. */
export interface CallOutcome {
  dryRun?: true
  teamRoot?: string | null
  skipped?: string
  run?: PassEvents
}

export type LoopSummary = ReturnType<typeof summarize>

export function summarize(
  { handoffs, unlinkedStepIns }: HandoffState,
  now: number,
  outcome: CallOutcome = {},
) {
  const withStatus = (wanted: Handoff['status']) => handoffs.filter(({ status }) => status === wanted)
  const stepIns = [...handoffs.flatMap(handoff => handoff.stepIns), ...unlinkedStepIns]
  const ofKind = (wanted: StepIn['kind']) => count(stepIns, ({ kind }) => kind === wanted)
  const wasHelped = (handoff: Handoff) => handoff.stepIns.length > 0
  return {
    schema: 'tarquen.pain_loop.v1' as const,
    filed: handoffs.length,
    open: count(handoffs, isOpen),
    inReview: withStatus('in_review').length,
    landed: withStatus('landed').length,
    proven: withStatus('proven').length,
    reopens: sum(handoffs.map(({ reopenCount }) => reopenCount)),
    closedWithoutHuman: count(withStatus('proven'), handoff => !wasHelped(handoff)),
    humanStepIns: {
      total: count(handoffs, wasHelped) + unlinkedStepIns.length,
      events: stepIns.length,
      relay: ofKind('relay'),
      review: ofKind('review'),
      fix: ofKind('fix'),
      last14Days: count(stepIns, ({ at }) => now - Date.parse(at) <= 14 * DAY_MS),
    },
    current: handoffs.filter(isOpen).map(({ id, painId, owner, status, task, prs }) => {
      const pr = prs.at(-1)
      return {
        id,
        painId,
        owner,
        status,
        task: task?.ref ?? null,
        pr: pr ? (pr.url ?? `#${pr.number}`) : null,
      }
    }),
    ...outcome,
  }
}
