/** Where a task stands on the board, and what it wants of the person. */
import { hasText, listOf, numberOf, textOf, timestampOf, trimmedTextOf } from '../../../lib/base/json/fields'
import { isStoppedByPerson } from '../../../lib/tasks/stoppedByPerson'
import type { TaskBoardLane, TaskProjectionTask } from '../../../types'

export type HumanNeed = 'clarify' | 'shape' | 'decision' | 'approve' | 'answer'

export const LANE_LABELS: Record<TaskBoardLane, string> = {
  capture: 'Capture',
  plan: 'Plan',
  doing: 'Doing',
  validate: 'Validate',
  done: 'Done',
}

const WORKING = new Set(['doing', 'in-progress', 'in_progress', 'active', 'working'])
const ENDED = new Set(['done', 'complete', 'completed', 'review', 'needs-review', 'failed', 'blocked'])
const CAPTURE_WORDS = new Set(['capture', 'idea', 'inbox', 'backlog', 'raw'])
const CLARIFY_WORDS = new Set(['clarify', 'question', 'needs-clarification'])
const PLAN_WORDS = new Set(['plan', 'planning', 'planned', 'scope', ...CLARIFY_WORDS])

export const normalized = (word: unknown): string => trimmedTextOf(word).toLowerCase()

export function laneForTask(task: TaskProjectionTask): TaskBoardLane {
  const status = normalized(task.status)
  const stage = normalized(task.metadata?.stage)
  const isMarked = (words: Set<string>) => words.has(normalized(task.tag)) || words.has(stage)

  if (isStoppedByPerson(task)) return 'done'
  // A claimed idea is still only an idea.
  if (status === 'claimed' && CAPTURE_WORDS.has(stage)) return 'capture'
  if (WORKING.has(status)) return 'doing'
  if (status === 'claimed') return PLAN_WORDS.has(stage) ? 'plan' : 'doing'
  if (ENDED.has(status)) return (numberOf(task.review?.reward) ?? 0) > 0 ? 'done' : 'validate'
  if (status === 'open' && isPlanned(task)) return 'plan'
  if (status === 'backlog' || status === 'inbox' || isMarked(CAPTURE_WORDS)) return 'capture'
  return status !== 'open' || isMarked(PLAN_WORDS) || hasText(task.metadata?.verify) ? 'plan' : 'capture'
}

const isPlanned = (task: TaskProjectionTask): boolean =>
  PLAN_WORDS.has(normalized(task.metadata?.stage)) ||
  normalized(task.latest_event_type) === 'planned' ||
  taskOwner(task) !== ''

export function humanNeedsForTask(task: TaskProjectionTask): HumanNeed[] {
  if (isStoppedByPerson(task)) return []
  const lane = laneForTask(task)
  const status = normalized(task.status)
  const isStuck = status === 'failed' || status === 'blocked'
  const needs: [HumanNeed, boolean][] = [
    [
      'clarify',
      CLARIFY_WORDS.has(normalized(task.tag)) ||
        [status, normalized(task.latest_event_type)].includes('needs-clarification'),
    ],
    ['shape', lane === 'capture' && listOf(task.messages).length === 0],
    [isStuck ? 'decision' : 'approve', lane === 'validate'],
    ['answer', `${textOf(task.title)} ${textOf(task.objective)}`.includes('?')],
  ]
  return needs.filter(([, applies]) => applies).map(([need]) => need)
}

/** Empty when it is nobody's. */
export const taskOwner = ({ claimed_by, owner, metadata }: TaskProjectionTask): string =>
  [claimed_by, owner, metadata?.assigned_to, metadata?.delegated_to, metadata?.delegate_to].find(hasText) ??
  ''

export const taskMovedAt = ({ updated_at, created_at }: TaskProjectionTask): number =>
  timestampOf(updated_at ?? created_at)
