import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { hasText, listOf } from '../../../lib/base/json/fields'
import type { TaskMessage } from '../../../types'

const NOT_LOADED = 'Could not load this task.'
const NOTES_SHOWN = 12

export type TaskDetailLoad =
  { title: string; status: string; owner: string; proof: string; notes: TaskMessage[] } | { error: string }

/** `taskId` is the task's id or one of its references. */
export async function loadTaskDetail(
  bridge: Pick<Bridge, 'readTaskPage'>,
  projectPath: string,
  taskId: string,
): Promise<TaskDetailLoad> {
  try {
    const { ok, error, page } = await bridge.readTaskPage({ projectPath, taskId })
    if (!ok || !page?.task) return { error: error || NOT_LOADED }
    const { task, review, chat } = page
    if (![task.id, task.ref, task.display_id, task.legacy_ref].includes(taskId))
      return { error: 'The task response did not match this task.' }

    const { assigned_to, delegate_to, delegated_to, latest_agent_proof } = task.metadata ?? {}
    const recent = listOf(chat?.recent_messages)
    return {
      title: task.title || 'Untitled task',
      status: task.status || 'Status unavailable',
      owner:
        [task.claimed_by, task.assigned_to, task.owner, assigned_to, delegate_to, delegated_to].find(
          hasText,
        ) ?? 'Unassigned',
      proof: [review?.proof, task.review?.proof, latest_agent_proof].find(hasText) ?? 'No proof recorded.',
      notes: (recent.length > 0 ? recent : listOf(task.messages)).slice(-NOTES_SHOWN),
    }
  } catch (error) {
    return { error: messageOf(error, NOT_LOADED) }
  }
}
