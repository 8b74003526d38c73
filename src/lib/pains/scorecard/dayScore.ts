/** Turns a day's counts into one number, a label and a next move. */
import type { OperatorMemberScorecard } from '../../../types'

type Stats = OperatorMemberScorecard['stats']

const BASE = 42
const POINTS = [
  { count: 'reviewedTasks', each: 3, most: 24 },
  { count: 'prooffulReviews', each: 2, most: 14 },
  { count: 'agentLoopsAssisted', each: 1, most: 8 },
  { count: 'commits', each: 2, most: 8 },
  { count: 'journalLines', each: 4, most: 4 },
] as const
const MOST_FOR_REWARDS = 4

const LABELS = [
  { from: 90, label: 'Strong progress today' },
  { from: 80, label: 'Good progress today' },
  { from: 70, label: 'Work moved forward' },
  { from: 55, label: 'Some movement' },
]

export function scoreFromSignals(stats: Stats, averageReward: number): number {
  const points = POINTS.reduce(
    (total, { count, each, most }) => total + Math.min(most, stats[count] * each),
    BASE,
  )
  return Math.max(0, Math.min(99, Math.round(points + Math.min(MOST_FOR_REWARDS, averageReward))))
}

export const scoreLabel = (score: number): string =>
  LABELS.find(({ from }) => score >= from)?.label ?? 'Needs one closed loop'

export function nextMoveFor({ stats }: { stats: Stats }): string {
  if (!stats.reviewedTasks) return 'Close one meaningful loop in this folder.'
  if (!stats.journalLines) return 'Write a short log of what changed today.'
  if (!stats.agentLoopsAssisted) return 'Delegate one bounded task and review the result.'
  return 'Choose the highest-leverage loop and close it cleanly.'
}
