/** The runs that the operator could take up next. */

import { sortedBy } from '../../../base/lists'
import { actorSlug, isMemberId } from '../actors'
import { hasPassed, isActive, needsJudgment } from '../runs/runFacts'
import {
  teamHubRunIsCompletedMissionArtifact,
  teamHubRunIsResolvedFailureArtifact,
  teamHubRunIsSmallTalkArtifact,
} from '../runs/runFilters'
import { loopStageLabel } from '../shared/labels'
import { humanizeSlug } from '../shared/text'
import type { TeamHubGmModePlay, TeamHubRun } from '../types'

const SHOWN_PLAYS = 4
const ENGINE_WORD = /\b(?:codex|claude|devin|cursor|gpt|model|vendor)\b/i

/** Most pressing first. */
const ACTIONS = ['Review', 'Check in', 'Start', 'Open'] as const

export function bestPlays(runs: TeamHubRun[]): TeamHubGmModePlay[] {
  const ranked = runs.filter(isPlayable).map(run => ({ run, rank: gmModePlayRank(run) }))
  return sortedBy(ranked, ({ rank }) => rank)
    .slice(0, SHOWN_PLAYS)
    .map(({ run }) => playOf(run))
}

/** Members are named by their slug, and nobody by an engine. */
export function visibleGmMemberLabel(label: string, actorId: string): string {
  if (isMemberId(actorId)) return humanizeSlug(actorSlug(actorId)) || 'Nuvro member'
  return ENGINE_WORD.test(label) ? 'Nuvro member' : label
}

function isPlayable(run: TeamHubRun): boolean {
  if (teamHubRunIsSmallTalkArtifact(run) || teamHubRunIsCompletedMissionArtifact(run)) return false
  // Proof that waits for a verdict looks like a resolved failure, but is the very thing to review.
  if (hasPassed(run)) return needsJudgment(run) || run.loopStage !== 'done'
  return !teamHubRunIsResolvedFailureArtifact(run)
}

function actionFor(run: TeamHubRun): (typeof ACTIONS)[number] {
  if (needsJudgment(run) || /owner acceptance for /i.test(run.detail ?? '')) return 'Review'
  if (isActive(run)) return 'Check in'
  return run.loopStage === 'plan' ? 'Start' : 'Open'
}

function gmModePlayRank(run: TeamHubRun): number {
  const action = actionFor(run)
  const isReviewCard =
    action === 'Review' && /review card|morning review/i.test(`${run.title} ${proofLineOf(run)}`)
  return isReviewCard ? 0 : 1 + ACTIONS.indexOf(action)
}

const proofLineOf = ({ validation, filmRoom }: TeamHubRun) =>
  validation.state === 'missing' ? filmRoom.nextMove : validation.detail

function playOf(run: TeamHubRun): TeamHubGmModePlay {
  const actionLabel = actionFor(run)
  const needsReview = actionLabel === 'Review'
  return {
    id: `gm:${run.id}`,
    title: run.title,
    sourceLabel: run.sourceLabel,
    stageLabel: loopStageLabel(run.loopStage),
    memberLabel: visibleGmMemberLabel(run.actorLabel, run.actorId),
    memberActorId: isMemberId(run.actorId) ? run.actorId : null,
    runIds: [run.id],
    actionLabel,
    proofLine: proofLineOf(run),
    winCondition: needsReview
      ? 'Accept records the work and pays Career XP; Revise sends it back with feedback.'
      : run.filmRoom.nextMove,
    tone: needsReview ? 'review' : isActive(run) ? 'live' : 'quiet',
  }
}
