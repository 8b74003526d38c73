/** A turn without any program, for the self-tests of the Devin and Grok lanes. */
import { setTimeout as pause } from 'node:timers/promises'
import type { RequestRegistry } from '../application/requests/requestRegistry'
import type { Chat } from '../chat/chat'
import type { TurnReply } from '../chat/turnReply'

const ANSWER_AFTER_MS = 50

export interface SelfTestTurnNeeds {
  chat: Pick<Chat, 'markTurnStart'>
  requests: Pick<RequestRegistry, 'abortedRequests'>
}

export interface SelfTestTurn {
  backend: string
  model: string
  cwd: string
  message: string
  text: string
  /** What the lane's own result would hold. */
  result: string
}

export async function runSelfTestTurn(
  { chat, requests }: SelfTestTurnNeeds,
  reply: TurnReply,
  { backend, model, cwd, message, text, result }: SelfTestTurn,
): Promise<void> {
  const { requestId, threadId } = reply
  const session_id = `fake-${backend}-session`
  chat.markTurnStart(requestId, { backend, threadId, messageLen: message.length, fake: true })
  reply.tell({ type: 'system_init', session_id, model, cwd })
  await pause(ANSWER_AFTER_MS)
  if (requests.abortedRequests.delete(requestId)) return reply.stopped({ fake: true })
  reply.tell({ type: 'text_delta', content: text, index: 0 })
  reply.tell({ type: 'result', result, session_id })
  reply.end({ ok: true, fake: true })
}
