/** How much of a project an agent can find out from its files, as a score and the reasons for it. */

import { DAY_MS } from '../../../lib/base/durations'
import { hasText, listOf } from '../../../lib/base/json/fields'
import { pluralize } from '../../../lib/base/text/pluralize'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { TaskProjection } from '../../../types'

const ACTIVE_STATUSES = new Set([
  'claimed',
  'running',
  'doing',
  'in_progress',
  'open',
  'needs_clarification',
  'failed',
])

export interface BrainDimension {
  id: string
  label: string
  /** From 0 to 99. */
  score: number
  signal: string
  evidence: string
  penalty: string
  recommendation: string
}

export interface ProjectBrainHealth {
  score: number
  dimensions: BrainDimension[]
}

export interface BrainFacts {
  hasSetup: boolean
  isWikiReadable: boolean
  projection: TaskProjection | null
  memberCount: number
}

/** Something that a dimension counts: its points out of `most`, and what to say when it falls short. */
interface Part {
  points: number
  most: number
  evidence: string | false
  lack: string
  advice: string
}

export function projectBrainHealth(facts: BrainFacts, now: number): ProjectBrainHealth {
  const { hasSetup, isWikiReadable, projection, memberCount } = facts
  const tasks = listOf(projection?.tasks)
  const aims = listOf(projection?.goals?.items).length + listOf(projection?.missions).length
  const age = projectionAgeDays(projection, now)
  const active = tasks.filter(({ status }) => ACTIVE_STATUSES.has(status))
  const owned = active.filter(task => task.claimed_by || task.owner || task.metadata?.assigned_to).length
  const proved = tasks.filter(({ review }) => hasText(review?.proof)).length
  const accepted = tasks.filter(({ review }) => (review?.reward ?? 0) > 0).length
  const lessons = tasks.filter(({ review }) => hasText(review?.lesson)).length
  const part = (
    share: number | boolean,
    most: number,
    evidence: string | false,
    lack: string,
    advice: string,
  ) => ({
    points: Math.min(1, Number(share)) * most,
    most,
    evidence: Number(share) > 0 && evidence,
    lack,
    advice,
  })

  // biome-ignore format: one row for each part
  const dimensions = [
    dimension('context', 'Context', 'What an agent can read before it starts', [
      part(hasSetup, 40, 'Nuvro folder', 'No Nuvro folder.', 'Add Nuvro to this project.'),
      part(isWikiReadable, 35, 'wiki index', 'No wiki index.', 'Write down what matters in nuvro/wiki/index.md.'),
      part(aims > 0, 24, countPhrase(aims, 'aim'), 'No goal or mission.', 'Give the project a goal or a mission.'),
    ]),
    dimension('freshness', 'Freshness', 'How lately the tasks have moved', [
      part(projection !== null, 40, 'task list', 'No tasks yet.', 'Capture a first task.'),
      part(age === null ? 0 : freshnessPoints(age) / 38, 38, age ? `${countPhrase(age, 'day')} old` : 'moved today', 'The tasks have not moved lately.', 'Move or close a task.'),
      part(active.length > 0, 21, countPhrase(active.length, 'active task'), 'Nothing is in progress.', 'Start the next task.'),
    ]),
    dimension('proof', 'Proof', 'Whether finished work shows its evidence', [
      part(proved / 2, 50, countPhrase(proved, 'proof'), 'Little work has proof.', 'Finish a task with proof.'),
      part(accepted > 0, 34, countPhrase(accepted, 'accepted task'), 'No proof was accepted.', 'Review and accept a proof.'),
      part(lessons > 0, 15, countPhrase(lessons, 'lesson'), 'No lesson was kept.', 'Keep a lesson from the next review.'),
    ]),
    dimension('team', 'Ownership', 'Whether the work has somebody to do it', [
      part(memberCount > 0, 60, countPhrase(memberCount, 'teammate'), 'No teammates.', 'Hire a teammate.'),
      part(active.length > 0 ? owned / active.length : memberCount > 0, 39, countPhrase(owned, 'owned task'), 'Some tasks have no owner.', 'Give each open task an owner.'),
    ]),
  ]
  const sum = dimensions.reduce((total, { score }) => total + score, 0)
  return { score: clampBrainScore(sum / dimensions.length), dimensions }
}

function dimension(id: string, label: string, signal: string, parts: Part[]): BrainDimension {
  const [weakest] = parts
    .filter(({ points, most }) => points < most)
    .sort((a, b) => b.most - b.points - (a.most - a.points))
  return {
    id,
    label,
    signal,
    score: clampBrainScore(parts.reduce((sum, { points }) => sum + points, 0)),
    evidence: brainEvidenceLine(parts.map(({ evidence }) => evidence)),
    penalty: weakest?.lack ?? 'None.',
    recommendation: weakest?.advice ?? 'Keep it up.',
  }
}

export function brainDimension({ dimensions }: ProjectBrainHealth, id: string): BrainDimension {
  const found = dimensions.find(each => each.id === id)
  if (!found) throw new Error(`missing intelligence dimension: ${id}`)
  return found
}

/** Nothing else counts while an agent has nothing to read; after that, the weakest dimension does. */
export function nextBrainStep(health: ProjectBrainHealth): string {
  const context = brainDimension(health, 'context')
  const weakest = health.dimensions.reduce((one, other) => (other.score < one.score ? other : one))
  return (scoreLevel(context.score) === 'low' ? context : weakest).recommendation
}

export function projectionAgeDays(projection: TaskProjection | null, now: number): number | null {
  const time = Date.parse(projection?.generated_at ?? '')
  return Number.isNaN(time) ? null : Math.max(0, Math.floor((now - time) / DAY_MS))
}

export const freshnessPoints = (days: number): number =>
  days <= 1 ? 38 : days <= 3 ? 28 : days <= 7 ? 18 : 4

export const scoreLevel = (score: number) => (score >= 82 ? 'good' : score >= 68 ? 'fair' : 'low')

const clampBrainScore = (score: number): number => Math.min(99, Math.max(0, Math.round(score)))

const countPhrase = (count: number, word: string): string => (count > 0 ? pluralize(count, word) : '')

const brainEvidenceLine = (parts: (string | false)[]): string => joinParts(parts, ' / ') || 'No evidence yet.'

/** Whether what the wiki tells an agent can be trusted to be there and current. */
export function wikiFactReach(
  { dimensions }: ProjectBrainHealth,
  { isWikiReadable, projection }: Pick<BrainFacts, 'isWikiReadable' | 'projection'>,
) {
  const scoreOf = (id: string) => dimensions.find(each => each.id === id)?.score ?? 0
  const facts = [
    isWikiReadable && 'wiki index readable',
    countPhrase(listOf(projection?.goals?.items).length, 'goal'),
    countPhrase(listOf(projection?.missions).length, 'mission record'),
    countPhrase(listOf(projection?.steering).length, 'steering note'),
    projection && 'task projection readable',
  ]
  const reaches =
    isWikiReadable && projection !== null && scoreOf('context') >= 70 && scoreOf('freshness') >= 68
  const state = reaches ? 'ready' : 'needs refresh'
  return {
    reaches,
    label: reaches ? 'Wiki reaches facts' : 'Refresh wiki',
    name: `Knowledge Wiki fact reach ${state}`,
    title: [
      `Knowledge Wiki fact reach: ${state}`,
      joinParts(facts, ' / ') || 'No wiki facts reachable yet',
      `Context ${scoreOf('context')} / Freshness ${scoreOf('freshness')} / Proof ${scoreOf('proof')}`,
    ].join('\n'),
  }
}
