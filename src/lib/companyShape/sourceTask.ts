/** The batch's source task, from the command-line tool's projection. */

import { type Fields, firstText, listOf, recordOf, textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { readJsonFileAsync } from '../projects/ownFiles'
import { taskProjectionPath } from '../tasks/projection/taskProjection'
import { SOURCE_TASK } from './batch'

const TITLE_FRAGMENT = 'Close live customer bug and feedback loops'

/** Null if there is no readable projection. */
export const loadTaskProjection = (root: string): Promise<unknown> =>
  readJsonFileAsync(taskProjectionPath(root))

/** The first task with the batch's reference, the pending decision's, or the batch's title. */
export function findCompanyShapeSourceTask(
  projection: unknown,
  feedbackApproval: { sourceTask: string } | null,
): Fields | null {
  const references = new Set<unknown>([SOURCE_TASK, feedbackApproval?.sourceTask || SOURCE_TASK])
  const isSource = (task: Fields) =>
    references.has(taskDisplayId(task)) ||
    references.has(taskLegacyRef(task)) ||
    textOf(task.title).includes(TITLE_FRAGMENT)
  return listOf(recordOf(projection).tasks).filter(isRecord).find(isSource) ?? null
}

/**
 * In stored order, which decides what is newest. The short list `latestMessages` is only for display, and no evidence.
 */
export const notesOf = (task: Fields | null): Fields[] => listOf(task?.messages).map(recordOf)

export const compactTask = (task: Fields | null) =>
  task && {
    id: task.id,
    displayId: taskDisplayId(task),
    title: task.title,
    status: task.status,
    claimedBy: firstText(task, ['claimed_by', 'claimedBy']) || null,
    currentVersion: task.current_version || task.currentVersion || null,
    latestMessages: taskMessages(task)
      .slice(-3)
      .map(({ version, actor, content }) => ({ version, actor, content })),
  }

const taskDisplayId = (task: Fields) =>
  firstText(task, ['display_id', 'displayId', 'ref', 'legacy_ref', 'legacyRef', 'id']) || null

const taskLegacyRef = (task: Fields) => firstText(task, ['legacy_ref', 'legacyRef', 'ref']) || null

const taskMessages = (task: Fields) =>
  listOf([task.messages, task.latestMessages].find(Array.isArray)).map(recordOf)
