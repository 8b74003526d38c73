/** The path that all actions on a task share: one at a time, with a progress label and then one line on how it went. */
import { messageOf } from '../../../lib/base/errors'
import { taskDisplayRef } from '../../../lib/tasks/taskDisplay'
import { toolErrorText } from '../../ui/plainErrorText'
import type { TaskBoard, UxFields } from './board'
import type { RowOperation, TaskBoardItem } from './boardState'

export interface TaskAddress {
  projectPath: string
  taskId: string
}

export interface Operation {
  progress: (ref: string) => string
  /** For a failure without words of its own. */
  failure: string
  /** The stem of the action's log events, and their shared fields. */
  event?: string
  fields?: UxFields
  /** Leaves the view's error line alone. */
  isQuiet?: boolean
  onFailure?(message: string): void
  /** Answers the outcome, and fields for the log. */
  work(address: TaskAddress, ref: string): Promise<{ outcome: string; fields?: UxFields }>
}

export const canActOn = (board: TaskBoard, { project, key }: TaskBoardItem): boolean =>
  Boolean(project.path) && board.state.getState().operations[key]?.state !== 'busy'

export async function runRowOperation(
  board: TaskBoard,
  item: TaskBoardItem,
  { progress, failure, event, fields, isQuiet, onFailure, work }: Operation,
): Promise<void> {
  if (!canActOn(board, item)) return
  const ref = taskDisplayRef(item.task)
  const mark = (operation: RowOperation) =>
    board.dispatch({ type: 'operationChanged', key: item.key, operation })
  mark({ state: 'busy', text: progress(ref) })
  if (!isQuiet) board.showError('')
  try {
    const done = await work({ projectPath: item.project.path!, taskId: item.task.id }, ref)
    mark({ state: 'updated', text: done.outcome })
    if (event) board.log(`${event}_succeeded`, { result: 'ok', ...fields, ...done.fields }, item)
  } catch (thrown) {
    const error = messageOf(thrown, failure)
    if (event) board.log(`${event}_failed`, { result: 'error', error, ...fields }, item)
    const errorText = toolErrorText(error, failure)
    if (!isQuiet) board.showError(errorText)
    onFailure?.(errorText)
    mark({ state: 'error', text: `${ref}: ${errorText}` })
  }
}

/** The answer of a granted request. Throws a refusal. */
export async function granted<Answer extends { ok: boolean; error?: string }>(
  asked: Promise<Answer>,
  fallback = '',
): Promise<Answer> {
  const answer = await asked
  if (answer.ok === false) throw new Error(answer.error || fallback)
  return answer
}
