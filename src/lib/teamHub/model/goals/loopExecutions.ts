/** The background loop's work list: for each goal, what to do about it at this moment. */

import { sortedBy } from '../../../base/lists'
import { loopExecutionRank } from '../shared/ranks'
import { goalCopyForCommand } from '../shared/text'
import { formatNextRunAt, numericTimestamp } from '../shared/time'
import type { TeamHubGoalPacket, TeamHubLoopExecution, TimeValue } from '../types'

type Instruction = Omit<TeamHubLoopExecution, 'id' | 'projectId' | 'ownerActorId' | 'goalLine' | 'runIds'>

export const buildLoopExecutions = (packets: TeamHubGoalPacket[], now: number): TeamHubLoopExecution[] =>
  sortedBy(
    packets.map(packet => loopExecutionForPacket(packet, now)),
    execution => loopExecutionRank(execution.state),
  )

function loopExecutionForPacket(packet: TeamHubGoalPacket, now: number): TeamHubLoopExecution {
  const { id, projectId, ownerActorId, goalLine, runIds } = packet
  return { id: `loop:${id}`, projectId, ownerActorId, goalLine, runIds, ...instructionFor(packet, now) }
}

/** A due goal that lately failed rests until `until` (milliseconds since the epoch), unless the person starts it. */
export const restedExecution = (
  execution: TeamHubLoopExecution,
  until: number | null | undefined,
): TeamHubLoopExecution =>
  until && execution.state === 'run_now'
    ? {
        ...execution,
        state: 'resting',
        label: 'Resting',
        nextCheckLine: `Its last turns failed, so it rests until ${new Date(until).toISOString()}.`,
      }
    : execution

/** Every reason to hold back comes before any reason to run. */
function instructionFor(packet: TeamHubGoalPacket, now: number): Instruction {
  const { planReview, proofState, loopStage } = packet
  const goal = goalCopyForCommand(packet.goalLine)
  if (retryBudgetHit(packet)) {
    return {
      state: 'retry_limited',
      label: 'Retry budget hit',
      commandText: `review retry budget for ${goal}`,
      reasonLine: packet.retryLine,
      guardrailLine: 'Guardrail: retry budget hit; human review required before another tick.',
      nextCheckLine: 'Next tick: paused until retry budget resets.',
    }
  }
  if (planReview.approvalRequired) {
    return {
      state: 'paused',
      label: 'Review first',
      commandText: `review ${goal}`,
      reasonLine: packet.decisionLine,
      guardrailLine: 'Guardrail: human judgment required before more motion.',
      nextCheckLine: 'Next tick: after approval or revision.',
    }
  }
  if (proofState === 'pending' || loopStage === 'do' || loopStage === 'validate') {
    return {
      state: 'running',
      label: 'Already running',
      commandText: `check loop progress for ${goal}`,
      reasonLine: 'Loop is already producing proof.',
      guardrailLine: 'Guardrail: do not start duplicate work.',
      nextCheckLine: 'Next tick: wait for validation or failure.',
    }
  }
  if (planReview.state === 'scheduled' && loopDueNow(packet.nextRunAt, now)) {
    return {
      state: 'run_now',
      label: 'Run due tick',
      commandText: tickCommand(`run scheduled loop for ${goal}`, packet.scheduleLine),
      reasonLine: planReview.reviewLine,
      guardrailLine: 'Guardrail: due scheduled tick; run once, then validate before retrying.',
      nextCheckLine: `Next tick: due ${formatNextRunAt(packet.nextRunAt)}`,
    }
  }
  if (planReview.state === 'scheduled') {
    return {
      state: 'scheduled',
      label: 'Scheduled',
      commandText: `check scheduled loop for ${goal}`,
      reasonLine: planReview.reviewLine,
      guardrailLine: 'Guardrail: run only when cadence says due or human starts it.',
      nextCheckLine: `Next tick: ${formatNextRunAt(packet.nextRunAt)}`,
    }
  }
  if (proofState === 'passed' || loopStage === 'done') {
    return {
      state: 'complete',
      label: 'Complete',
      commandText: `summarize completed loop for ${goal}`,
      reasonLine: packet.proofLine,
      guardrailLine: 'Guardrail: do not reopen without new evidence.',
      nextCheckLine: 'Next tick: none unless the goal changes.',
    }
  }
  if (planReview.state === 'needs_plan' || loopStage === 'plan' || proofState === 'missing') {
    return {
      state: 'run_now',
      label: 'Run loop',
      commandText: tickCommand(`run loop for ${goal}`, `Review standard: ${planReview.reviewLine}`),
      reasonLine: planReview.planLine,
      guardrailLine: 'Guardrail: one bounded tick, then validate before continuing.',
      nextCheckLine: 'Next tick: now.',
    }
  }
  return {
    state: 'manual',
    label: 'Manual',
    commandText: `prepare loop context for ${goal}`,
    reasonLine: 'No automatic loop is attached yet.',
    guardrailLine: 'Guardrail: wait for a clearer goal or schedule.',
    nextCheckLine: 'Next tick: when started.',
  }
}

/** A negative limit means none. */
const retryBudgetHit = ({ retryCount, retryLimit }: TeamHubGoalPacket) =>
  retryCount !== null && retryLimit !== null && retryLimit >= 0 && retryCount >= retryLimit

const loopDueNow = (nextRunAt: TimeValue | undefined, now: number) =>
  (numericTimestamp(nextRunAt) ?? Infinity) <= now

const tickCommand = (order: string, terms: string) =>
  [
    order,
    'Plan -> do -> review.',
    terms,
    'Do not overload the human; return proof, risk, and next move.',
  ].join('\n')
