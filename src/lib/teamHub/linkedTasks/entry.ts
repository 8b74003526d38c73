/** What identifies a linked task, and whether it has ended. */
import type { LinkedTaskState } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { sortedBy, unique } from '../../base/lists'

export type Ledger = readonly LinkedTaskState[] | null | undefined

const ENDED = /^(?:done|reviewed|failed|stopped|blocked|cancell?ed)$/i

export const teamHubLinkedTaskIsReportable = (task: LinkedTaskState | null | undefined): boolean =>
  ENDED.test(trimmedTextOf(task?.status)) || Boolean(task?.doneAt || task?.proof)

/** Two entries that share one of these are the same task. */
export const identityOf = ({ taskId, taskRef, threadId }: LinkedTaskState): string[] =>
  [taskId, taskRef, threadId].map(part => trimmedTextOf(part).toUpperCase()).filter(Boolean)

export const hasIdentity = (task: LinkedTaskState): boolean => identityOf(task).length > 0

export const newestFirst = (tasks: readonly LinkedTaskState[]): LinkedTaskState[] =>
  sortedBy(tasks, task => -(task.updatedAt || task.createdAt || 0))

/** Each once, in upper case. */
export const taskRefsIn = (text: string): string[] => unique(text.toUpperCase().match(/\bTRQ-\d+\b/g) ?? [])

export const isTaskRef = (text: string): boolean => /^TRQ-\d+$/i.test(text)
