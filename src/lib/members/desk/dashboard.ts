/** The "last work" lines of a member's card, from the tasks that it has finished. */
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { sortedBy } from '../../base/lists'
import { safeWorkPhrase } from '../../memberRuns/story/safeWorkPhrase'

const IN_REVIEW: unknown[] = ['review', 'ready']
const FINISHED = [...IN_REVIEW, 'done', 'completed']

/** By slug. */
export type FinishedTasks = Map<unknown, Fields>

/** The task that each member has finished last. */
export function memberDashboardTasks(tasks: unknown): FinishedTasks {
  const finished = listOf(tasks)
    .map(recordOf)
    .filter(task => FINISHED.includes(task.status) && typeof resultOf(task) === 'string')
  const instantOf = (task: Fields) => new Date(timeOf(task) ?? 0).getTime() || 0
  const memberOf = (task: Fields) => recordOf(task.metadata).built_by || task.claimed_by
  return new Map(sortedBy(finished, instantOf).map(task => [memberOf(task), task]))
}

export function memberDashboardUpdate(task: Fields | undefined, verification: unknown) {
  if (!task) return null
  const { task_id, result } = recordOf(verification)
  const verified = task_id === task.id && recordOf(result).passed === true
  const phrase = safeWorkPhrase(resultOf(task), 360)
  const firstSentence = /^.*?[.!?](?=\s|$)/.exec(phrase)?.[0] ?? phrase
  const text = [
    phrase ? `${firstSentence.replace(/[.!?]+$/, '')}.` : 'The last work has no clear result summary yet.',
    verified ? 'The saved checks passed.' : 'No passing check is recorded for this result.',
    IN_REVIEW.includes(task.status) ? 'Ready for your review.' : 'This work is marked complete.',
  ].join(' ')
  return {
    text,
    at: timeOf(task),
    taskId: textOf(task.id),
    taskRef: textOf(task.display_id) || null,
    verified,
  }
}

const resultOf = (task: Fields) => task.result || recordOf(task.review).result
const timeOf = (task: Fields) => (task.updated_at || task.done_at || null) as string | number | null
