/** Which task a command is about, among those that the project already has. */
import type { TaskProjectionTask as Task } from '../../../../types'
import { listOf } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { collapseSpaces } from '../../../base/text/plainText'
import { cleanMemberOwner, joinParts } from '../../model/shared/text'
import { numericTimestamp } from '../../model/shared/time'
import { recordsIn, statusOf } from '../../model/tasks/taskFacts'
import { cut } from '../text'
import { type OperatingCommand, titleKey } from './buildCommand'

export const CONTINUE_NOTE = 'Continuing this task on request.'

const ENDED = /^(?:done|completed?|reviewed|failed|stopped|cancell?ed|archived|closed)$/

export const isOpenTask = (task: Task): boolean => !ENDED.test(statusOf(task))

export const taskGoalText = ({ objective, metadata }: Task): string =>
  collapseSpaces(objective) || collapseSpaces(metadata?.goal)

export function findContinueTargetTask(
  tasks: readonly Task[],
  owner: string,
  goalHint?: string | null,
): Task | null {
  const candidates = openTo(owner, tasks)
  const hint = collapseSpaces(goalHint).toLowerCase()
  const servesGoal = (task: Task) => {
    const [goal, title] = [taskGoalText(task).toLowerCase(), titleKey(task.title)]
    return (goal && (goal.includes(hint) || hint.includes(goal))) || (title && hint.includes(title))
  }
  return (hint && candidates.find(servesGoal)) || candidates[0] || null
}

/** The line's open task, by its title or, if that was changed, by its note of the line. After its end, the words are a new request. */
export function findSameCommandTask(
  tasks: readonly Task[],
  { owner, dedupeKey, text }: OperatingCommand,
): Task | undefined {
  const isFiledFor = (task: Task) => notesOf(task)[0]?.includes(`Input: ${text} Operating source:`)
  return openTo(owner, tasks).find(
    task => `${owner}:${titleKey(task.title)}` === dedupeKey || isFiledFor(task),
  )
}

export function summarizeTaskProgress(task: Task): string {
  const status = collapseSpaces(task.status) || 'open'
  const stage = collapseSpaces(task.stage_current || task.metadata?.stage)
  const proof = cut(task.metadata?.latest_agent_proof, 160)
  const update = notesOf(task).findLast(note => note && !note.startsWith(CONTINUE_NOTE))
  return joinParts([
    `status ${status}`,
    stage && stage.toLowerCase() !== status.toLowerCase() && `stage ${stage}`,
    proof ? `latest proof: ${proof}` : update && `latest update: ${cut(update, 160)}`,
  ])
}

export const isProgressNoted = (task: Task, progress: string): boolean =>
  notesOf(task).some(note => note.startsWith(`${CONTINUE_NOTE} Progress: ${progress} Operating source:`))

const notesOf = (task: Task) => listOf(task.messages).map(message => collapseSpaces(message?.content))

/** Open tasks of the owner or of nobody, newest first. */
function openTo(owner: string, tasks: readonly Task[]): Task[] {
  const isTheirs = ({ claimed_by, owner: named, assigned_to, metadata }: Task) => {
    const owners = [
      claimed_by,
      named,
      assigned_to,
      metadata?.assigned_to,
      metadata?.delegated_to,
      metadata?.delegate_to,
    ]
      .map(cleanMemberOwner)
      .filter(Boolean)
    return owners.length === 0 || owners.includes(owner)
  }
  const open = recordsIn(tasks).filter(task => isOpenTask(task) && isTheirs(task))
  return sortedBy(open, task => -(numericTimestamp(task.updated_at) ?? 0))
}
