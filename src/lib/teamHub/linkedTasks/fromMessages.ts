/** Finds the tasks that a room's messages tell of: by their marks, or by what a member wrote. */
import type { LinkedTaskState, Message } from '../../../types'
import { unique } from '../../base/lists'
import { joinParts } from '../model/shared/text'
import { taskRefsIn } from './entry'
import { mergeTeamHubLinkedTasks } from './ledger'

type RoomMessage = Partial<Pick<Message, 'role' | 'text' | 'meta'>>
type Defaults = Partial<LinkedTaskState>

const TELLS_OF_CREATION = /\b(?:created|now\s+exists|exists\s+and\s+is\s+assigned)\b/i

export const extractTeamHubLinkedTasksFromMessages = (
  messages: readonly RoomMessage[] = [],
  defaults: Defaults = {},
): LinkedTaskState[] =>
  mergeTeamHubLinkedTasks(
    messages.flatMap(({ text = '', meta }) =>
      meta?.taskId || meta?.taskRef ? fromMarks(meta, defaults) : fromText(text, defaults),
    ),
  )

const fromMarks = (meta: NonNullable<Message['meta']>, defaults: Defaults): LinkedTaskState => ({
  ...entryOf({ ...meta, owner: meta.taskOwner, status: meta.taskStatus }, defaults),
  executionEngine: meta.taskEngine,
})

function fromText(text: string, defaults: Defaults): LinkedTaskState[] {
  if (!TELLS_OF_CREATION.test(text)) return []
  const [announced, owner, status, threadId] = ['Task created', 'Owner', 'Status', 'Thread'].map(label =>
    new RegExp(`^${label}:\\s*(.+)`, 'im').exec(text)?.[1]?.trim(),
  )
  const first = announced?.match(/^TRQ-\d+\b/i)?.[0].toUpperCase() ?? announced
  return unique([first, ...taskRefsIn(text)]).map(taskRef =>
    entryOf({ taskId: defaults.taskId, taskRef, owner, status, threadId }, defaults),
  )
}

const entryOf = (
  { taskId, taskRef, owner, status, threadId }: Defaults,
  defaults: Defaults,
): LinkedTaskState => ({
  taskId: taskId || taskRef || '',
  taskRef,
  title: defaults.title || joinParts(['Linked task', taskRef], ' '),
  owner: owner || defaults.owner,
  status: status || defaults.status || 'created',
  threadId: threadId || defaults.threadId,
  sourceThreadId: defaults.sourceThreadId,
  sourceTitle: defaults.sourceTitle,
  createdAt: defaults.createdAt,
  updatedAt: defaults.updatedAt,
})
