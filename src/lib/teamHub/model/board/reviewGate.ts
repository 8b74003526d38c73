/** A member's loop can stop at an experiment that only the person may accept or discard. */
import { actorSlug } from '../actors'
import { needsJudgment } from '../runs/runFacts'
import { cleanMissionLine, joinParts } from '../shared/text'
import type { TeamHubMemberReviewGate } from '../types'
import { type Standing, waitsOnPerson } from './simState'

const REVIEW_COMMAND = /member\s+review\s+([a-z\d][\w.-]*)\s+(exp[a-z\d-]+)/i
/** The dash is needed: in free text there are words such as "expected". */
const EXPERIMENT_ID = /\bexp-[a-z\d][a-z\d-]*/i
const OPEN_EXPERIMENT = /\bopen_experiment\b/
const ASKS_FOR_REVIEW = /\b(?:experiment|approve|review|ask|needs.user)\b/i
const SUGGESTED_VALUE = 4

export function parseMemberReviewCommand(
  command?: string | null,
): Pick<TeamHubMemberReviewGate, 'memberSlug' | 'experimentId'> | null {
  const [, memberSlug, experimentId] = REVIEW_COMMAND.exec(command ?? '') ?? []
  return memberSlug && experimentId ? { memberSlug, experimentId } : null
}

export function teamSimReviewGate({ room, state, isStopped }: Standing): TeamHubMemberReviewGate | null {
  const { loopStatus: loop, pulse } = room
  const slug = actorSlug(room.actorId)
  if (isStopped || !slug) return null
  const command = parseMemberReviewCommand(loop?.wakeNextCommand)
  const experimentId =
    command?.experimentId ??
    EXPERIMENT_ID.exec(joinParts([loop?.blocker, loop?.now, pulse.needsLine], ' '))?.[0]
  const isAsked = command || state === 'Needs you' || OPEN_EXPERIMENT.test(loop?.wakeReason ?? '')
  if (!experimentId || !isAsked) return null
  return {
    memberSlug: command?.memberSlug ?? slug,
    experimentId,
    suggestedValue: SUGGESTED_VALUE,
    headline: cleanMissionLine(loop?.now || pulse.needsLine),
    proofHint: cleanMissionLine(loop?.proof || pulse.currentWorkLine),
  }
}

export function teamSimNeedsReview(
  { room, state, isStopped }: Standing,
  gate: TeamHubMemberReviewGate | null,
): boolean {
  if (isStopped) return false
  if (gate || needsJudgment(room) || waitsOnPerson(state)) return true
  const { wakeReason, wakeDecision, blocker } = room.loopStatus ?? {}
  const wakeText = joinParts([wakeReason, wakeDecision, blocker], ' ')
  return !OPEN_EXPERIMENT.test(wakeText) && ASKS_FOR_REVIEW.test(wakeText)
}
