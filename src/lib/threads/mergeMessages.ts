/**
 * Two hands write one chat: a window saves it whole, the main process adds single messages of its own. These rules
 * keep the work of both. They hold only on the record read in the same step of the file's queue that writes it.
 */
import type { Message, NativeProblemRun, Thread, ThreadSave } from '../../types'
import { reconcileCodexGoals } from '../chat/codexGoals'
import { hasEnded, OPEN_STAGES } from '../pains/fixRuns/stages'

type Candidate = Message | null | undefined

export const isAmbientCardMessage = (message: Candidate) => Boolean(message?.ambientCard)
export const isAmbientAnswerMessage = (message: Candidate) => message?.meta?.kind === 'ambient_answer'
export const isBackgroundResultMessage = (message: Candidate) => message?.meta?.kind === 'background_result'
export const isNativeProblemMessage = (message: Candidate) => Boolean(message?.meta?.nativeProblemRun?.runId)
export const isTaskUpdateMessage = (message: Candidate) => message?.meta?.kind === 'task_update'
export const isMemberRunMessage = (message: Candidate) => message?.meta?.memberRun?.owner === 'main'

/** Written one at a time; any window may pass such a message on without being the chat's editor. */
export const isAmbientOwnedMessage = (message: Candidate) =>
  isAmbientCardMessage(message) ||
  isAmbientAnswerMessage(message) ||
  isBackgroundResultMessage(message) ||
  isTaskUpdateMessage(message) ||
  isNativeProblemMessage(message)

/** Written by the main process: a window that never saw it must not drop it. */
export const isMainOwnedForSave = (message: Candidate) =>
  isAmbientOwnedMessage(message) || isMemberRunMessage(message)

/**
 * What a window's save of the whole chat writes. Main-written messages that the window lacks go back between their
 * old neighbours; everything else that it dropped stays dropped, and an empty list clears the chat.
 */
export function mergeAmbientCardMessages(stored: Thread | null, incoming: ThreadSave): Thread {
  const { resetMessages, ...thread } = incoming
  if (resetMessages === true || !thread.messages?.length || !stored?.messages?.length) return thread

  const storedById = new Map(stored.messages.map(message => [message?.id, message]))
  const sent = new Set(thread.messages.map(message => message?.id))
  const returning = new Map<string, Message[]>()
  let waiting: Message[] = []
  for (const message of stored.messages) {
    if (message && sent.has(message.id)) {
      returning.set(message.id, [...(returning.get(message.id) ?? []), ...waiting])
      waiting = []
    } else if (isMainOwnedForSave(message)) waiting.push(message)
  }

  const messages = thread.messages.flatMap(message => {
    const before = returning.get(message?.id) ?? []
    returning.delete(message?.id)
    return [...before, preferredStoredMessage(storedById.get(message?.id), message)]
  })
  return { ...thread, messages: [...messages, ...waiting] }
}

/** Which copy of one message a save keeps. */
export function preferredStoredMessage(stored: Message | undefined, incoming: Message): Message {
  if (!stored) return incoming
  if (isMemberRunMessage(stored) || isMemberRunMessage(incoming))
    return preferredMemberRunMessage(stored, incoming)
  const preferred = preferredNativeProblemMessage(stored, incoming)
  if (stored.codexGoal?.status !== 'complete') return preferred
  return reconcileCodexGoals([preferred], [stored.codexGoal])[0]!
}

/** The last word of a run wins, then the later copy. A window that only echoes a card never wins. */
export function preferredMemberRunMessage(stored: Message, incoming: Message): Message {
  if (!isMemberRunMessage(stored)) return incoming
  if (!isMemberRunMessage(incoming)) return stored
  const [storedIsFinal, incomingIsFinal] = [Boolean(stored.meta?.final), Boolean(incoming.meta?.final)]
  if (storedIsFinal !== incomingIsFinal) return storedIsFinal ? stored : incoming
  return sequenceOf(incoming) > sequenceOf(stored) ? incoming : stored
}

const sequenceOf = (message: Message) => message.meta?.memberRun?.seq ?? 0

/** The card of a fix never goes back: not from its end to a running stage, and not to older news. */
export function preferredNativeProblemMessage(stored: Message, incoming: Message): Message {
  const [known, reported] = [stored.meta?.nativeProblemRun, incoming.meta?.nativeProblemRun]
  if (known && !reported) return stored
  if (!known || !reported || known.runId !== reported.runId) return incoming
  return isStale(reported, known) ? stored : incoming
}

function isStale(reported: NativeProblemRun, known: NativeProblemRun): boolean {
  if (hasEnded(known) && reported.stage !== known.stage) return true
  const [knownAt, reportedAt] = [Date.parse(known.updatedAt ?? ''), Date.parse(reported.updatedAt ?? '')]
  if (Number.isNaN(knownAt)) return false
  if (Number.isNaN(reportedAt) || reportedAt < knownAt) return true
  const wentBack = OPEN_STAGES.indexOf(reported.stage) < OPEN_STAGES.indexOf(known.stage)
  return reportedAt === knownAt && wentBack && !hasEnded(reported)
}

/** What writing a single message makes of the chat; null when there is nothing to write. */
export function upsertMessageIntoThread(
  stored: Thread | null,
  { projectId, threadId, message, nowMs }: UpsertedMessage,
): Thread | null {
  if (!projectId || !threadId || !message?.id) return null
  // News of a task makes no room for itself.
  if (!stored && isTaskUpdateMessage(message)) return null
  // A card can come before the window has saved its chat for the first time.
  const thread = stored ?? { id: threadId, projectId, title: 'New chat', createdAt: nowMs, messages: [] }
  const messages = [...(thread.messages ?? [])]
  const index = messages.findIndex(known => known?.id === message.id)
  if (index < 0) messages.push(message)
  else messages[index] = preferredNativeProblemMessage(messages[index]!, message)
  return {
    ...thread,
    id: thread.id || threadId,
    projectId: thread.projectId || projectId,
    messages,
    updatedAt: nowMs,
  }
}

export interface UpsertedMessage {
  projectId: string
  threadId: string
  message: Message
  nowMs: number
}
