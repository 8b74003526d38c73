/** What the main process tells a window of its chats by itself, beside the turns that the window runs. */
import type { StoreApi } from 'zustand/vanilla'
import { reconcileCodexGoals } from '../../../lib/chat/codexGoals'
import type {
  ChatEventEnvelope,
  CodexApprovalPayload,
  Message,
  ThreadMessageEnvelope,
  ToolResult,
} from '../../../types'
import { finishLateCall } from './assembly/toolParts'
import type { ChatState } from './chatState'
import type { ChatNeighbours } from './neighbours'
import type { Threads } from './threads'

export interface PushedEventsNeeds {
  state: StoreApi<ChatState>
  threads: Pick<
    Threads,
    'loadThreadIntoWindow' | 'noteSummary' | 'follow' | 'forget' | 'projectOf' | 'persistThread'
  >
  neighbours: Pick<ChatNeighbours, 'showWorkCard' | 'showPermissionMoment'>
  now: () => number
}

export function createPushedEvents({ state, threads, neighbours, now }: PushedEventsNeeds) {
  const changeApprovals = (change: (approvals: CodexApprovalPayload[]) => CodexApprovalPayload[]) =>
    state.setState(({ codexApprovals }) => ({ codexApprovals: change(codexApprovals) }))

  async function addThreadMessage(event: ThreadMessageEnvelope): Promise<void> {
    const { threadId, projectId, message, thread } = event
    if (!threadId || !projectId || !message) return
    if (message.meta?.memberWorkCard?.slug) neighbours.showWorkCard(projectId, message.meta.memberWorkCard)
    if (thread) threads.noteSummary(projectId, { ...thread, id: threadId })
    if (!(await threads.loadThreadIntoWindow(projectId, threadId))) return
    // Given the stamp of a compaction that it lacks, the window's next save would undo it.
    const isAsCompacted =
      state.getState().contextByThread[threadId]?.compactedAt === thread?.nuvroContext?.compactedAt
    threads.follow(threadId, messages => withPushedMessage(messages, event), {
      backend: thread?.backend,
      nuvroContext: isAsCompacted ? thread?.nuvroContext : undefined,
    })
  }

  /** Only this window saves it. */
  function endLateCall(threadId: string, result: ToolResult): void {
    const { messagesByThread } = state.getState()
    const known = messagesByThread[threadId] ?? []
    const messages = finishLateCall(known, result, now())
    const projectId = threads.projectOf(threadId)
    if (messages === known || !projectId) return
    state.setState({ messagesByThread: { ...messagesByThread, [threadId]: messages } })
    threads.persistThread(projectId, threadId).catch(() => {})
  }

  const endRequest = ({ requestId }: { requestId: string }) =>
    changeApprovals(approvals => withoutRequest(approvals, requestId))

  /** `end` and `error` of running turns are handled elsewhere; here they only end approvals. */
  const handlers: Handlers = {
    'codex-goal-status': ({ threadId, data }) =>
      threads.follow(threadId, messages => reconcileCodexGoals(messages, [data])),
    'late-result': ({ threadId, data }) => endLateCall(threadId, data),
    'codex-approval': ({ data }) => changeApprovals(approvals => withApproval(approvals, data)),
    end: endRequest,
    error: endRequest,
    'permission-moment': ({ data }) => neighbours.showPermissionMoment(data),
    'thread-message': addThreadMessage,
    'thread-deleted': ({ projectId, threadId }) => threads.forget(projectId, threadId),
  }

  return function handleChatEnvelope(event: ChatEventEnvelope): void {
    const handle = handlers[event.type] as ((event: ChatEventEnvelope) => unknown) | undefined
    handle?.(event)
  }
}

type Handlers = {
  [Type in ChatEventEnvelope['type']]?: (event: Extract<ChatEventEnvelope, { type: Type }>) => unknown
}

function withPushedMessage(
  messages: Message[],
  { message, upsert, moveToEnd, removeIds = [] }: ThreadMessageEnvelope,
): Message[] {
  const left = removeIds.length > 0 ? messages.filter(({ id }) => !removeIds.includes(id)) : messages
  if (!left.some(({ id }) => id === message.id)) return [...left, message]
  if (!upsert) return left
  return moveToEnd
    ? [...left.filter(({ id }) => id !== message.id), message]
    : left.map(known => (known.id === message.id ? message : known))
}

function withApproval(
  approvals: CodexApprovalPayload[],
  approval: CodexApprovalPayload,
): CodexApprovalPayload[] {
  if (approval.resolved) return approvals.filter(({ id }) => id !== approval.id)
  return approvals.some(({ id }) => id === approval.id)
    ? approvals.map(known => (known.id === approval.id ? approval : known))
    : [...approvals, approval]
}

const withoutRequest = (approvals: CodexApprovalPayload[], requestId: string) =>
  approvals.some(approval => approval.requestId === requestId)
    ? approvals.filter(approval => approval.requestId !== requestId)
    : approvals
