/** Whether a goal may go on, and what the person is asked about it. */
import { awaitsProof, hasFailed, hasPassed, isActive, needsJudgment } from '../runs/runFacts'
import { clipPacketLine } from '../shared/text'
import type { TeamHubAttentionState, TeamHubPlanReview, TeamHubPlanReviewState, TeamHubRun } from '../types'

export interface GoalRuns {
  /** Never empty. */
  runs: TeamHubRun[]
  /** The most urgent. */
  primary: TeamHubRun
  /** The run whose validation counts for the goal. */
  proof: TeamHubRun
  attention: TeamHubAttentionState
}

export function planReviewForPacket(goal: GoalRuns): TeamHubPlanReview {
  const { primary, proof } = goal
  const title = clipPacketLine(primary.title, 90)
  const isScheduled = primary.executionHandle === 'cron'
  const goesOn = (
    state: TeamHubPlanReviewState,
    reviewLine: string,
    humanLine: string,
    planLine = `Plan: ${title}`,
  ) => ({ state, planLine, reviewLine, humanLine, approvalRequired: false })

  if (needsJudgment(goal)) {
    return {
      state: 'needs_review',
      planLine: `Plan: revise ${title} before more motion.`,
      reviewLine: `Review: ${clipPacketLine(proof.validation.detail, 120)}`,
      humanLine: 'Approval required: yes, quality call needed.',
      approvalRequired: true,
    }
  }
  // Comes before the proof: a pass must not close a mission that is always on.
  if (primary.missionAlwaysOn && isScheduled && primary.loopStage !== 'done') {
    return goesOn(
      'scheduled',
      'Review: always-on mission proof is attached; next cadence tick should wake it again.',
      'Approval required: no, unless proof fails.',
    )
  }
  if (hasPassed(proof))
    return goesOn('approved', 'Review: proof attached and accepted.', 'Approval required: no.')
  if (awaitsProof(proof) || isActive(primary)) {
    return goesOn(
      'running',
      'Review: waiting for validation before judgment.',
      'Approval required: no, unless proof fails.',
    )
  }
  if (isScheduled) {
    return goesOn(
      'scheduled',
      'Review: scheduled check will need proof after it runs.',
      'Approval required: no, unless risk changes.',
    )
  }
  return goesOn(
    'needs_plan',
    'Review: attach verifier, risk, and proof target before doing expensive work.',
    'Approval required: only for high-risk execution.',
    `Plan: define ${title} before execution.`,
  )
}

export function decisionLineForPacket(goal: GoalRuns): string {
  const { primary, proof } = goal
  if (hasFailed(proof)) return 'Your call: accept, edit, or reject this work.'
  if (needsJudgment(goal)) return 'Your call: set the quality bar before it continues.'
  if (awaitsProof(proof)) return 'Let it run; proof is still being produced.'
  if (hasPassed(proof)) return 'No decision needed; proof is attached.'
  if (primary.executionHandle === 'cron') return 'No decision yet; scheduled work is waiting.'
  return primary.loopStage === 'plan'
    ? 'No decision yet; prepare the plan and proof.'
    : 'No decision needed right now.'
}
