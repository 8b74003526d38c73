/** A task is planned, and then begun by whoever does it. Only a person accepts it. */
import { actor, openTaskStore, record, refuse } from '../taskStore.js'
import { option } from '../tool.js'

export const commands = {
  'task plan'() {
    const { named, commit } = openTaskStore()
    const task = record(named(), 'planned', { content: option('--summary') }, { owner: option('--owner') })
    task.metadata = {
      ...task.metadata,
      stage: 'plan',
      planned_at: Date.now(),
      stage_owner: option('--owner'),
      stage_goal: option('--goal'),
      exit_condition: option('--exit'),
      proof_needed: option('--proof-needed'),
      first_move: option('--first-move'),
    }
    commit({ task, action: 'planned' })
  },

  'task do'() {
    const { named, commit } = openTaskStore()
    const task = named()
    if (!task.metadata?.planned_at) refuse('plan_required', 'the task has no plan')
    const begun = { status: 'claimed', claimed_by: actor(), metadata: { ...task.metadata, stage: 'do' } }
    commit({ task: record(task, 'claimed', { content: option('--first-move') }, begun), action: 'doing' })
  },

  'task current-step'() {
    const { tasks, commit } = openTaskStore()
    const task =
      tasks.find(({ goal_id, status }) => goal_id === option('--goal-id') && status === option('--status')) ??
      refuse('not_found', 'no task in this scope')
    record(task, 'claimed', { content: option('--first-move') }, { status: 'claimed', claimed_by: actor() })
    commit({
      task,
      step: { step_action: 'doing' },
      page: { stage: { current: 'do' } },
      safety: { claims_work: true, human_accept: false, xp_after_human_accept: true },
    })
  },
}
