/** How a task is named where there is little room. Pages may import this. */
import type { TaskProjectionTask } from '../../types'
import { textOf } from '../base/json/fields'
import { collapseSpaces, cutText } from '../base/text/plainText'

type TaskIds = Partial<Pick<TaskProjectionTask, 'id' | 'display_id' | 'legacy_ref'>>

/** A long title ends before its dash, or else at a word; the dots may take it two characters past `max`. */
export function taskDisplayTitle(taskOrTitle: { title?: string | null } | string, max = 54): string {
  const whole = collapseSpaces(typeof taskOrTitle === 'string' ? taskOrTitle : taskOrTitle.title)
  const title = whole.replace(/^(?:task ?: ?)+/i, '')
  if (title.length <= max) return title || 'Task'
  const dash = title.search(/ [–—] /)
  return dash >= 12 && dash <= max ? title.slice(0, dash) : clipAtWord(title, max)
}

export const taskThreadTitle = (taskOrTitle: { title?: string | null } | string, max?: number): string =>
  `Task: ${taskDisplayTitle(taskOrTitle, max)}`

/** Such as TRQ-41; for a task without a display id, the beginning of its id. */
export function taskDisplayRef(taskOrId: TaskIds | string, max = 8): string {
  const task = typeof taskOrId === 'string' ? { id: taskOrId } : taskOrId
  const reference =
    textOf(task.display_id)
      .replace(/[^a-z\d-]/gi, '')
      .replace(/--+/g, '-') ||
    textOf(task.legacy_ref || task.id)
      .replace(/[^a-z\d]/gi, '')
      .slice(0, max)
  return reference.toUpperCase() || 'TASK'
}

/** A task always gets the same id, so its chat is found again. */
export const taskThreadId = (projectId: string, taskId: string): string =>
  `task_${projectId || 'project'}_${taskId || 'task'}`.replace(/[^\w-]/g, '_')

function clipAtWord(text: string, max: number): string {
  const piece = cutText(text, Math.max(1, max - 1)).trimEnd()
  const space = piece.lastIndexOf(' ')
  return `${space >= Math.floor(max * 0.6) ? piece.slice(0, space) : piece}...`
}
