/** How the profile words what the person has achieved. */
import type { CareerXpProfile, OperatorMemberScorecard } from '../../../types'

const XP_UNAVAILABLE = 'Lifetime XP unavailable'

export const formatCount = (value: number | null | undefined): string =>
  Number.isFinite(value) ? value!.toLocaleString('en-US') : '0'

export const folderBaseName = (path: string): string => path.split(/[/\\]/).findLast(Boolean) ?? ''

export const lifetimeXpLabel = (xp: CareerXpProfile | null): string =>
  xp?.ok ? `Lifetime XP ${formatCount(xp.totalXp)}` : XP_UNAVAILABLE

export function lifetimeXpDetail(xp: CareerXpProfile | null): string {
  if (!xp?.ok) return xp?.error || XP_UNAVAILABLE
  const { totalXp, todayXp, level, nextLevelProgress = {}, latestAcceptedProof } = xp
  const { currentXp, requiredXp, nextLevel = level === undefined ? undefined : level + 1 } = nextLevelProgress
  return [
    `Lifetime total ${formatCount(totalXp)} XP`,
    `Today ${formatCount(todayXp)} XP`,
    `Level ${formatCount(level)}`,
    nextLevel &&
      `${formatCount(currentXp)}/${formatCount(requiredXp)} toward Level ${formatCount(nextLevel)}`,
    latestAcceptedProof?.label ? `Latest: ${latestAcceptedProof.label}` : 'No accepted proof yet',
  ]
    .filter(Boolean)
    .join(' · ')
}

/** The scorecard speaks to agents. These are its moves for a person. */
const MOVES: readonly [RegExp, string][] = [
  [/^$/, 'Pick one useful task and close it cleanly.'],
  [
    /highest-leverage loop and make the proof citeable/i,
    'Choose the highest-leverage loop and close it cleanly.',
  ],
  [/close one task or loop with proof/i, 'Close one meaningful loop in this folder.'],
  [/write the one-line daily log/i, 'Write a short log of what changed today.'],
  [/use one member or agent loop and review its proof/i, 'Delegate one bounded task and review the result.'],
]

export const recommendedMoveText = (nextMove = ''): string =>
  MOVES.find(([form]) => form.test(nextMove.trim()))?.[1] ?? nextMove.trim()

const DAYS: readonly { from: number; label?: RegExp; text: string }[] = [
  { from: 90, label: /(?:elite|strong) proof day/i, text: 'Strong progress today' },
  { from: 80, text: 'Good progress today' },
  { from: 70, label: /productive proof day/i, text: 'Work moved forward' },
  { from: 55, label: /some proof/i, text: 'Some movement' },
  { from: -Infinity, label: /needs proof/i, text: 'Needs one closed loop' },
]

export function dailyScoreLabel({ score, label }: Pick<OperatorMemberScorecard, 'score' | 'label'>): string {
  const own = label.trim()
  if (own && !/\bproof\b/i.test(own)) return own
  return (DAYS.find(day => day.label?.test(own)) ?? DAYS.find(({ from }) => (score || 0) >= from)!).text
}
