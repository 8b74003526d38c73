/**
 * A built-in self-test of what a window does with a finished reply: while it is on, turns get a fixed answer instead of
 * an engine's, and nothing is logged of them.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { ChatTransport } from './chatTransport'
import type { TurnAddress } from './turnReply'

const ANSWER_AFTER_MS = 25

export const isReceiptActionSelfTest = (env: NodeJS.ProcessEnv): boolean =>
  env.TARQUEN_RECEIPT_ACTION_SMOKE === '1'

export async function answerSelfTest(
  { page, requestId, threadId }: TurnAddress,
  engine: string,
  sendChatEvent: ChatTransport['sendChatEvent'],
): Promise<void> {
  await pause(ANSWER_AFTER_MS)
  const text = `Receipt action smoke captured ${engine}.`
  const turn = { requestId, threadId }
  sendChatEvent(page, { ...turn, type: 'data', data: { type: 'text_delta', content: text, index: 0 } })
  sendChatEvent(page, { ...turn, type: 'data', data: { type: 'result', result: text, duration_ms: 1 } })
  sendChatEvent(page, { ...turn, type: 'end' })
}
