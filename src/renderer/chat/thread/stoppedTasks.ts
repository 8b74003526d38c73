import type { Message } from '../../../types'

const STOPPED = 'This work stopped before it reported back. Ask again to pick it up.'

export const startsTask = ({ meta }: Message): boolean =>
  meta?.kind === 'task_created' || meta?.kind === 'task_started'

/** The chats of the tasks that were handed off since this page loaded. */
export const tasksStartedThisSession = (messages: readonly Message[]): Set<string> =>
  new Set(
    messages
      .filter(
        message => startsTask(message) && new Date(message.createdAt).getTime() >= performance.timeOrigin,
      )
      .flatMap(({ meta }) => meta?.threadId ?? []),
  )

/**
 * Adds a note behind each handed-off task that neither runs nor has said anything since. The notes are only shown, never
 * saved: one goes away as soon as its task speaks. Without any it is the very same list.
 */
export function insertStoppedTaskUpdates(
  messages: readonly Message[],
  running: ReadonlySet<string>,
  startedThisSession: ReadonlySet<string>,
): readonly Message[] {
  const silent = new Map<string, Message>()
  for (const message of messages) {
    const threadId = message.origin === 'task' && message.meta?.threadId
    if (!threadId || running.has(threadId) || startedThisSession.has(threadId)) continue
    if (startsTask(message)) silent.set(threadId, message)
    else silent.delete(threadId)
  }
  if (silent.size === 0) return messages
  return messages.flatMap((message): Message[] => {
    const threadId = message.meta?.threadId ?? ''
    if (silent.get(threadId) !== message) return [message]
    return [
      message,
      {
        id: `m_job_stopped_${threadId}`,
        role: 'assistant',
        origin: 'task',
        createdAt: message.createdAt,
        statusLabel: 'Task update',
        text: STOPPED,
        meta: { kind: 'task_stopped', threadId },
      },
    ]
  })
}
