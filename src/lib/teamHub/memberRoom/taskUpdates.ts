/** How a member's room learns that one of its tasks has moved on. */
import type { LinkedTaskState, Message, TaskProjectionTask } from '../../../types'
import { idPart } from '../../members/runChat/messageIds'
import {
  evaluateCommanderSupervisorBoundary,
  FOLLOW_UPS,
  type SupervisorDecision,
} from '../commander/supervisor/boundary'
import { buildPlainTaskCompletionUpdate } from '../commander/supervisor/cards'
import { teamHubLinkedTaskIsReportable } from '../linkedTasks/entry'
import { refreshTeamHubLinkedTaskState } from '../linkedTasks/ledger'

export interface LinkedTaskUpdate {
  linkedTaskThreadId: string
  turnId?: string
  updatedTask: LinkedTaskState
  taskReply?: string
  turnFailed?: boolean
}

/** The same turn always gives the same id. */
export function buildLinkedTaskUpdateMessage(update: LinkedTaskUpdate): Message {
  const { linkedTaskThreadId: threadId, turnId, updatedTask: task, turnFailed } = update
  const { decision, reason } = evaluateCommanderSupervisorBoundary({
    status: task.status,
    error: turnFailed ? 'The linked turn failed or was cancelled.' : undefined,
  })
  const text = wordsFor(decision, update)
  const turn = turnId ? `_${idPart(turnId) || 'thread'}` : ''
  return {
    id: `m_linked_task_update_${idPart(threadId) || 'task'}${turn}`,
    role: 'assistant',
    origin: 'task',
    statusLabel: 'Task update',
    createdAt: Date.now(),
    text,
    parts: [{ id: 'part_text_1', type: 'text', text }],
    meta: {
      kind: 'task_update',
      taskId: task.taskId,
      taskRef: task.taskRef,
      taskOwner: task.owner,
      taskEngine: task.executionEngine,
      taskStatus: task.status,
      threadId,
      supervisorDecision: decision,
      supervisorReason: reason,
    },
  }
}

const MUSING = /^[ \t]*(?:thinking|analysis|reasoning|tool trace|options):.*\n?/gim
const NEEDS_SET_UP = /\b(?:sign in again to use|sign in to nuvro|did not start on this mac)\b/i

const BEFORE_REPLY = {
  stop: 'The turn stopped. Check the result before retrying; its actions may be incomplete.\n\n',
  ask: `${FOLLOW_UPS.ask[0]}\n\n`,
  wait: '',
}
const WITHOUT_REPLY = {
  stop: `${FOLLOW_UPS.stop[0]}\nNext: retry it or tell me what should change.`,
  ask: `${FOLLOW_UPS.ask[0]}\nNext: reply here with your decision.`,
  wait: FOLLOW_UPS.wait.join('\n'),
}

function wordsFor(
  decision: SupervisorDecision,
  { updatedTask: task, taskReply = '' }: LinkedTaskUpdate,
): string {
  const reply = taskReply.replace(MUSING, '').trim()
  if (NEEDS_SET_UP.test(reply)) return reply
  if (decision === 'next')
    return buildPlainTaskCompletionUpdate({
      output: taskReply,
      result: task.result,
      proof: task.proof || task.latestAgentProof,
    })
  return reply ? BEFORE_REPLY[decision] + reply : WITHOUT_REPLY[decision]
}

const CHECK_AFTER_SECONDS = [8, 20, 45, 90, 150]

export interface ProjectionFollowUp extends Pick<LinkedTaskUpdate, 'linkedTaskThreadId' | 'turnId'> {
  linkedTask: LinkedTaskState
  readTasks(): Promise<readonly TaskProjectionTask[] | undefined>
  /** Called after every check that has news, each time under the same id. */
  appendMemberRoomTaskUpdate(message: Message): Promise<void>
}

/** A task often ends a little after its turn. Answers how to stop looking. */
export function scheduleMemberRoomProjectionUpdate({
  linkedTask,
  readTasks,
  appendMemberRoomTaskUpdate,
  ...address
}: ProjectionFollowUp): () => void {
  let isCancelled = false
  async function check(): Promise<void> {
    const updatedTask = refreshTeamHubLinkedTaskState(linkedTask, await readTasks())
    if (isCancelled || !teamHubLinkedTaskIsReportable(updatedTask)) return
    await appendMemberRoomTaskUpdate(buildLinkedTaskUpdateMessage({ ...address, updatedTask }))
  }
  // The next check tries again.
  const timers = CHECK_AFTER_SECONDS.map(seconds => setTimeout(() => check().catch(() => {}), seconds * 1000))
  return () => {
    isCancelled = true
    timers.forEach(clearTimeout)
  }
}
