/** After a keep-working run: how its trial went, judged by evidence alone and never by what the engine claims. */
import { type Fields, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { type EvidenceScope, scopeMemberEvidenceTasks, taskEvidenceDigest } from '../alwaysOn/evidence'
import type { LearningPlan } from './planLearning'
import { clip, type LearningTrial, type MeasuredGain, taskIdOf, workItemIds } from './trial'

const MOST_TASK_IDS = 12
const MOST_REFERENCES = 6

export interface TrialEvidence {
  plan: LearningPlan
  /** Relative to the project. */
  receipt: string
  output?: string | null
  usefulChange: boolean
  /** The product score's decision. */
  score?: object | null
  changedTasks?: string[]
  commit?: string | null
  timedOut?: boolean
}

interface Verdict extends Pick<LearningTrial, 'outcome' | 'evidence' | 'next_action'> {
  gain?: Pick<MeasuredGain, 'metric' | 'before' | 'after'>
}

export function changedTaskIds(before: unknown, after: unknown, scope: EvidenceScope): string[] {
  const digestsOf = (tasks: unknown) =>
    scopeMemberEvidenceTasks(tasks, scope).map(
      task => [taskIdOf(task), taskEvidenceDigest([task], scope)] as const,
    )
  const earlier = new Map(digestsOf(before))
  return digestsOf(after).flatMap(([id, digest]) => (earlier.get(id) === digest ? [] : [id]))
}

export function finishLearning(run: TrialEvidence): LearningTrial {
  const { plan, receipt, changedTasks = [] } = run
  const { receipt: previousReceipt, task_ids, last_measured_gain: earlierGain } = plan.previous ?? {}
  const approach = clip(/^[ \t]*Approach tried:(.*)/im.exec(run.output ?? '')?.[1])
  const { gain, ...verdict } = verdictOn(run)
  // Kept across quiet runs, so that a later acceptance of that work reaches the next trial.
  const followed = new Set([
    ...changedTasks,
    ...workItemIds(plan.target),
    ...listOf(task_ids).filter(hasText),
  ])
  const carriedGain = isRecord(earlierGain) ? (earlierGain as Fields & MeasuredGain) : null
  return {
    scope: plan.scope,
    target: plan.target,
    experiment_id: plan.experimentId,
    receipt,
    previous_receipt: textOf(previousReceipt) || null,
    review: plan.review,
    new_review: plan.newReview,
    task_ids: [...followed].slice(0, MOST_TASK_IDS),
    approach,
    ...verdict,
    last_measured_gain: gain ? { ...gain, approach, receipt } : carriedGain,
  }
}

function verdictOn({ timedOut, score, usefulChange, changedTasks = [], commit }: TrialEvidence): Verdict {
  if (timedOut)
    return {
      outcome: 'timed_out',
      evidence: 'The worker reached its time limit before completing verification.',
      next_action: 'Reduce the trial to one case and save its verification before the time limit.',
    }
  if (score) return verdictOfScore(recordOf(score))
  if (!usefulChange)
    return {
      outcome: 'no_change',
      evidence: 'No durable change was observed.',
      next_action:
        'Try one smaller case with a different approach and compare it to the baseline. Stop if no useful case remains.',
    }
  const references = [...changedTasks, commit].filter(Boolean).slice(0, MOST_REFERENCES).join(', ')
  return {
    outcome: 'awaiting_verification',
    evidence: `Work changed and its benefit still needs verification.${references && ` Inspect ${references}.`}`,
    next_action: 'Verify the saved change against the original baseline before extending it.',
  }
}

function verdictOfScore({ kept, moved, status, reason, outcome }: Fields): Verdict {
  const metric = textOf(recordOf(outcome).targetId)
  const valueIn = (rows: unknown) =>
    numberOf(
      listOf(rows)
        .map(recordOf)
        .find(({ id }) => id === metric)?.value,
    )
  const [before, after] = [valueIn(recordOf(outcome).before), valueIn(recordOf(outcome).after)]
  if (kept && moved && before !== null && after !== null)
    return {
      outcome: 'measured_improvement',
      evidence: `${metric} moved from ${before} to ${after}.`,
      next_action: 'Test the measured approach on the next relevant case and recheck the same metric.',
      gain: { metric, before, after },
    }
  if (status === 'pending')
    return {
      outcome: 'awaiting_verification',
      evidence: 'The regression check passed. The product metric awaits confirmation after release.',
      next_action: 'Check the product metric after release before treating the change as an improvement.',
    }
  return {
    outcome: 'rejected',
    evidence: `The score check rejected the change (${clip(reason)}).`,
    next_action: 'Address the score check finding and try a different change against the same metric.',
  }
}
