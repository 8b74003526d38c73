/** A due goal without a mission gets one bounded task, planned and started in the name of the member who owns it. */
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { taskRefFrom } from '../runner/taskRules'
import { ownerIsNoMember, tickOwner } from '../runner/tickOwner'
import type { LoopTickAction } from '../runner/types'
import type { NuvroCalls } from './nuvroCalls'

const EXIT = 'Bounded Team Hub loop tick is owned by the runner and ready for proof-backed completion.'
const PROOF_NEEDED =
  'Task proof must name the loop command, guardrail, and receipt or runtime evidence before Review.'

/** The tool must confirm that the work has begun, and that accepting it is still left to a person. */
const SAFE_HANDOFF = {
  planned_action: 'planned',
  doing_action: 'doing',
  final_stage: 'do',
  claims_work: true,
  human_accept: false,
  xp_after_human_accept: true,
}

export async function executeLoopTickTask(action: LoopTickAction, nuvro: NuvroCalls, projectPath: string) {
  const { title, commandText, guardrailLine } = action
  const goalId = loopTickGoalId(action)
  const unfinished = await findUnfinishedLoopTick(goalId, nuvro)
  if (unfinished) {
    const taskId = textOf(unfinished.id)
    const reused = `Team Hub loop runner reused this in-flight tick for goal_id ${goalId} instead of creating a duplicate.`
    await nuvro.noteOnce(taskId, reused, guardrailLine)
    return { executed: false, taskId, taskRef: taskRefFrom(unfinished) }
  }

  const owner = tickOwner(action, projectPath)
  if (!owner) throw ownerIsNoMember(action)
  const { taskId, taskRef } = await nuvro.createTask(
    'created',
    'new',
    title,
    '--tag',
    'agent',
    '--goal-id',
    goalId,
  )
  const scope = ['--goal-id', goalId, '--tag', 'agent', '--status', 'open']
  const instruction = [commandText, guardrailLine].filter(Boolean)
  const summary = ['Team Hub scheduler runner created this bounded loop tick.', ...instruction].join('\n')
  const firstMove = ['--first-move', ['Run bounded Team Hub loop tick.', ...instruction].join(' ')]

  /** `current-step` acts on what the scope selects: it must be the task. */
  async function confirmScope(when = '') {
    const selected = selectedTaskId(await nuvro.runNuvroTask('current', ...scope, '--json'))
    if (selected !== taskId)
      throw new Error(
        `Team Hub loop current scope selected ${selected || 'none'} ${when}instead of ${taskId}`,
      )
    return selected
  }

  const beforePlan = await confirmScope()
  const plan = await nuvro.runNuvroTask(
    ...[
      'plan',
      taskId,
      '--as',
      owner,
      '--owner',
      owner,
      '--summary',
      summary,
      '--goal',
      commandText || title,
    ],
    ...['--exit', EXIT, '--proof-needed', PROOF_NEEDED, ...firstMove, '--json', '--full'],
  )
  const afterPlan = await confirmScope('after Plan ')
  const doing = await nuvro.runNuvroTask(
    'current-step',
    ...scope,
    '--as',
    owner,
    ...firstMove,
    '--json',
    '--full',
  )

  const safety = recordOf(doing.safety)
  const currentStepHandoff: Fields = {
    scope: { goal_id: goalId, tag: 'agent', status: 'open' },
    current_selected_task_id: beforePlan,
    plan_selected_task_id: afterPlan,
    planned_action: plan.action ?? null,
    doing_action: recordOf(doing.step).step_action ?? null,
    final_stage: recordOf(recordOf(doing.page).stage).current ?? null,
    claims_work: safety.claims_work ?? null,
    human_accept: safety.human_accept ?? null,
    xp_after_human_accept: safety.xp_after_human_accept ?? null,
  }
  if (Object.entries(SAFE_HANDOFF).some(([name, safe]) => currentStepHandoff[name] !== safe))
    throw new Error(
      `Team Hub loop current-step handoff failed safety proof: ${JSON.stringify(currentStepHandoff)}`,
    )
  return { executed: true, taskId, taskRef, currentStepHandoff }
}

/** The same in every pass, so that later ones find the task. */
const loopTickGoalId = ({ executionId, title }: LoopTickAction): string =>
  `team-hub-loop:${(executionId || title || 'loop-tick').trim().replace(/\s+/g, '-').slice(0, 180)}`

async function findUnfinishedLoopTick(goalId: string, nuvro: NuvroCalls): Promise<Fields | undefined> {
  const { tasks } = await nuvro.runNuvroTask('list', '--goal-id', goalId, '--tag', 'agent', '--json')
  return listOf(tasks)
    .map(recordOf)
    .find(({ status }) => ['open', 'claimed', 'review'].includes(textOf(status)))
}

function selectedTaskId(answer: Fields): string {
  const records = [answer, recordOf(answer.current)]
  const ids = [
    ...records.map(record => record.selected_task_id),
    ...records.map(record => recordOf(record.selected).id),
  ]
  return textOf(ids.find(Boolean))
}
