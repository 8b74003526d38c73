/** A member as a player card: six attributes, an overall score, and the one upgrade that would help most. */

import { count, firstBy } from '../../../base/lists'
import { awaitsProof, hasFailed, hasPassed, isActive, needsJudgment, validationScore } from '../runs/runFacts'
import { goalCopyForCommand } from '../shared/text'
import {
  bestMemberTaskProof,
  memberTaskProofLine,
  memberTaskProofScore,
  type TeamHubMemberTaskProof,
} from '../tasks/taskProofs'
import type {
  TeamHubCoordinationState,
  TeamHubLoopReadinessState,
  TeamHubMemberPerformanceAttributeId,
  TeamHubMemberPerformanceRating,
  TeamHubRoom,
  TeamHubRun,
} from '../types'

interface RatingFacts
  extends Pick<TeamHubRoom, 'goalLines' | 'loopReadiness' | 'coordination' | 'attention' | 'pulse'> {
  runs: TeamHubRun[]
  taskProofs: TeamHubMemberTaskProof[]
}

type Marks = Record<TeamHubMemberPerformanceAttributeId, { score: number; line: string }>

/** The order decides ties, and how the weighted sum rounds. */
const ATTRIBUTES = [
  {
    id: 'mission',
    label: 'Mission fit',
    weight: 0.16,
    upgrade: 'Upgrade mission: write the durable outcome this member exists to create.',
  },
  {
    id: 'goal',
    label: 'Goal clarity',
    weight: 0.16,
    upgrade: 'Upgrade goal: attach one live owner-grade goal with a next proof step.',
  },
  {
    id: 'proof',
    label: 'Proof quality',
    weight: 0.24,
    upgrade: 'Upgrade proof: finish one run with receipt, test, review, or artifact evidence.',
  },
  {
    id: 'loop',
    label: 'Loop freshness',
    weight: 0.18,
    upgrade: 'Upgrade loop: schedule or launch the next bounded check.',
  },
  {
    id: 'ownership',
    label: 'Ownership',
    weight: 0.14,
    upgrade: 'Upgrade ownership: claim, assign, or delegate the active work explicitly.',
  },
  {
    id: 'nuvro',
    label: 'Nuvro discipline',
    weight: 0.12,
    upgrade: 'Upgrade Nuvro discipline: close the loop with proof, next move, and no hidden machinery.',
  },
] as const

const TIERS = [
  { from: 90, label: 'Franchise' },
  { from: 82, label: 'Starter' },
  { from: 72, label: 'Rotation' },
  { from: 62, label: 'Development' },
]

const LOOP_BASE: Record<TeamHubLoopReadinessState, number> = {
  running: 90,
  scheduled: 86,
  complete: 84,
  ready: 78,
  manual: 62,
  blocked: 50,
}
const OWNERSHIP_BASE: Record<TeamHubCoordinationState, number> = {
  claimed: 86,
  delegated: 84,
  assigned: 82,
  owned: 80,
  unassigned: 54,
}

export function buildMemberPerformanceRating(facts: RatingFacts): TeamHubMemberPerformanceRating {
  const marks = markAttributes(facts)
  const scoreOf = ({ id }: (typeof ATTRIBUTES)[number]) => memberRatingBound(marks[id].score)
  const overall = memberRatingBound(
    ATTRIBUTES.reduce((sum, attribute) => sum + scoreOf(attribute) * attribute.weight, 0),
  )
  const weakest = firstBy(ATTRIBUTES, scoreOf)!
  const strongest = firstBy(ATTRIBUTES, attribute => -scoreOf(attribute))!
  return {
    overall,
    label: TIERS.find(tier => overall >= tier.from)?.label ?? 'Needs reps',
    trendLine: `${strongest.label} is carrying. ${weakest.label} is the fastest upgrade.`,
    nextImprovement: weakest.upgrade,
    attributes: ATTRIBUTES.map(attribute => ({
      id: attribute.id,
      label: attribute.label,
      score: scoreOf(attribute),
      line: marks[attribute.id].line,
    })),
  }
}

export const memberRatingBound = (value: number): number => Math.min(99, Math.max(40, Math.round(value)))

/** False for lines such as "No mission". The hints are in lower case. */
export function meaningfulMemberLine(line: string, hints: string[]): boolean {
  const text = line.trim().toLowerCase()
  return (
    !/^$|^no |not (?:scheduled|attached|started)|manual$/.test(text) &&
    !hints.some(hint => text.includes(hint))
  )
}

function markAttributes(facts: RatingFacts): Marks {
  const { runs, goalLines, loopReadiness, coordination, pulse, taskProofs } = facts
  const hasMission = meaningfulMemberLine(pulse.missionLine, ['no mission', 'no active'])
  const hasGoal =
    goalLines.some(line =>
      meaningfulMemberLine(goalCopyForCommand(line), ['active project goal', 'no goal']),
    ) || meaningfulMemberLine(pulse.longTermGoalLine, ['no long-term', 'no active'])
  const hasLoop = loopReadiness.state !== 'manual' && loopReadiness.state !== 'blocked'
  const activeBonus = Math.min(4, 2 * count(runs, isActive))
  const proof = memberProofScore(runs, taskProofs)
  return {
    mission: {
      score:
        (hasMission ? 82 : 56) +
        bonus(5, meaningfulMemberLine(pulse.roleLine, ['teammate'])) +
        bonus(3, meaningfulMemberLine(pulse.steeringLine, ['no active'])),
      line: hasMission ? pulse.missionLine : 'No durable mission is attached yet.',
    },
    goal: {
      score:
        (hasGoal ? 80 : 52) +
        Math.min(8, 2 * runs.length) +
        bonus(5, meaningfulMemberLine(pulse.currentWorkLine, ['no active'])),
      line: hasGoal ? pulse.longTermGoalLine : 'Give this member one concrete owner-grade goal.',
    },
    proof: { score: proof, line: ratingProofLine(facts) },
    loop: {
      score: LOOP_BASE[loopReadiness.state] + activeBonus - Math.min(10, 3 * count(runs, hasFailed)),
      line: loopReadiness.nextCheckLine,
    },
    ownership: {
      score: OWNERSHIP_BASE[coordination.state] + Math.min(6, 2 * runs.length) + activeBonus,
      line: coordination.line,
    },
    nuvro: {
      score:
        52 +
        bonus(9, hasMission) +
        bonus(9, hasGoal) +
        (proof >= 75 ? 11 : bonus(5, proof >= 60)) +
        bonus(9, hasLoop) +
        (needsJudgment(facts) ? -8 : 5) +
        Math.min(5, 2 * count(runs, hasPassed)),
      line: pulse.nextMoveLine,
    },
  }
}

const bonus = (points: number, isEarned: boolean) => (isEarned ? points : 0)

function memberProofScore(runs: TeamHubRun[], taskProofs: TeamHubMemberTaskProof[] = []): number {
  const scores = [...runs.map(validationScore), ...taskProofs.map(memberTaskProofScore)].filter(
    score => score !== null,
  )
  if (scores.length) return memberRatingBound(scores.reduce((best, score) => Math.max(best, score)))
  if (!runs.length) return 48
  if (runs.some(hasPassed)) return 84
  if (runs.some(awaitsProof)) return 68
  return runs.some(hasFailed) ? 46 : 55
}

function ratingProofLine({ runs, taskProofs, pulse }: RatingFacts): string {
  const task = bestMemberTaskProof(taskProofs)
  const best = firstBy(
    runs.map(run => ({ run, score: memberProofScore([run]) })),
    ({ score }) => -score,
  )
  if (task && (!best || memberTaskProofScore(task) >= best.score)) return memberTaskProofLine(task)
  if (!best) return pulse.proofLine
  return hasFailed(best.run) ? `Needs proof repair: ${best.run.validation.detail}` : best.run.validation.label
}
