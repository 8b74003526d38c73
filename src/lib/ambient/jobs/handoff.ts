/** Gives a job's task to its owner: plans it if it has no plan, then moves it to the do stage. */
import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Result } from '../../../types'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { type Fields, hasText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import type { RunNuvroTaskCommand } from '../../tasks/taskCommand'
import type { SavedJob } from '../service/day/dayState'
import { idsOf, taskMatchesJob } from './taskIds'

type Stage = 'show' | 'plan' | 'do'

export type Handoff = Result & Fields & { stage?: Stage }

/** Never fails. If refused, the task stays as it was, except that a plan may be recorded. */
export async function delegateAmbientJob(
  root: string,
  job: SavedJob,
  runTask: RunNuvroTaskCommand,
): Promise<Handoff> {
  const [taskId, owner] = [trimmedTextOf(job.taskId), trimmedTextOf(job.owner)]
  if (!root || !taskId || !owner)
    return { ...refuse('A project, task id, owner, and task runner are required'), code: 'invalid_handoff' }

  let stage: Stage = 'show'
  const run = (verb: Stage, ...args: string[]) => {
    stage = verb
    return runTask(root, [verb, taskId, ...args, '--json'])
  }
  const refused = (code: string, error: string): Handoff => ({ ...refuse(error), code, stage })
  const failed = (answer: Fields, otherwise: string): Handoff => ({
    ...answer,
    ...refuse(textOf(answer.error) || otherwise),
    stage,
  })

  if (job.status === 'needs_user') return refused('approval_required', 'This job still needs the operator')
  try {
    const task = await run('show')
    const [metadata, status, error] = [recordOf(task.metadata), textOf(task.status), textOf(task.error)]
    if (task.ok === false || !taskMatchesJob(task, { taskId }))
      return refused('task_unavailable', error || 'The exact task could not be read')
    if (hasText(task.workspace_root) && !(await isSameFolder(textOf(task.workspace_root), root)))
      return refused('wrong_workspace', 'The task belongs to another project')
    if (status !== 'open' && status !== 'claimed')
      return refused('task_not_startable', `Task is ${status || 'unknown'}`)
    if (idsOf(task.claimed_by, metadata.stage_owner, metadata.assigned_to).some(other => other !== owner))
      return refused('owner_conflict', 'The task is owned by another teammate')

    const isPlanned = isPlanComplete(metadata)
    if (isPlanned && status === 'claimed' && task.claimed_by && metadata.stage === 'do')
      return { ok: true, code: 'already_do', task_id: taskId, owner }

    const goal = trimmedTextOf(job.title) || trimmedTextOf(task.title)
    const firstMove =
      trimmedTextOf(metadata.first_move) ||
      trimmedTextOf(job.notes) ||
      `Inspect the project and identify the smallest change for: ${goal}`
    if (!isPlanned) {
      if (!goal) return refused('goal_required', 'The requested result needs a title')
      const plan = planArguments(goal, trimmedTextOf(job.verify), String(task.id ?? taskId))
      const planned = await run('plan', '--as', owner, '--owner', owner, ...plan, '--first-move', firstMove)
      if (planned.ok !== true) return failed(planned, 'The task Plan could not be recorded')
    }
    const begun = await run('do', '--as', owner, '--first-move', firstMove)
    return begun.ok === true
      ? { ...begun, ok: true, owner }
      : failed(begun, 'The task Do stage could not start')
  } catch (error) {
    return { ...refuse(messageOf(error, 'Task handoff failed')), stage }
  }
}

const planArguments = (goal: string, verify: string, taskId: string) => [
  ...['--goal', goal],
  '--exit',
  `Deliver the requested result: ${goal}. Show checkable proof from a successful relevant check and the resulting artifact.`,
  '--proof-needed',
  verify ||
    `Verified receipt for task ${taskId}: requested result, artifact paths, and a relevant successful check with its actual command and outcome.`,
]

function isPlanComplete(metadata: Fields): boolean {
  const has = (...names: string[]) => names.some(name => hasText(metadata[name]))
  return (
    Boolean(metadata.planned_at || metadata.stage_plan_recorded_at || metadata.stage === 'plan') &&
    has('goal_objective', 'objective', 'stage_goal', 'task_goal') &&
    has('exit_condition') &&
    has('verify', 'proof_needed')
  )
}

const isSameFolder = async (one: string, other: string): Promise<boolean> =>
  resolve(one) === resolve(other) ||
  Promise.all([realpath(one), realpath(other)]).then(
    ([real, otherReal]) => real === otherReal,
    () => false,
  )
