import type { CursorChatStartPayload } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import type { CursorRun } from '../../application/requests/runs'
import type { TurnReply } from '../../chat/turnReply'
import type { ReceiptMeta } from '../../threads/turnReceipts'
import type { CursorNeeds } from './cursor'

/** A turn that has begun, wherever it runs. */
export interface CursorTurn {
  start: CursorChatStartPayload
  reply: TurnReply
  config: MainConfig
  cwd: string
  /** A preset's id. */
  model: string
  message: string
  startedAt: number
  /** For a stop and a quit. */
  running: CursorRun
  /** A stop or a quit has ended the turn, and its window hears no more. */
  isOver(): boolean
}

/** Tells a reply that came in one piece. `facts` go into its first event. */
export function tellWholeReply(
  { receipts }: Pick<CursorNeeds, 'receipts'>,
  { reply, model, message, startedAt }: CursorTurn,
  answer: {
    sessionId: string
    text: string
    durationMs?: number | null
    facts: object
    receipt: ReceiptMeta
  },
): void {
  const { requestId, threadId } = reply
  const { sessionId: session_id, text } = answer
  const elapsed = Date.now() - startedAt
  const receipt = receipts.normalizeTurnReceipt(
    {},
    {
      requestId,
      threadId,
      model,
      prompt: message,
      final: text,
      stream_timing: { desktop_total_ms: elapsed },
      ...answer.receipt,
    },
  )
  reply.tell({ type: 'system_init', session_id, model, ...answer.facts })
  reply.tell({ type: 'text_start', index: 0 })
  if (text) reply.tell({ type: 'text_delta', content: text, index: 0 })
  reply.tell({ type: 'receipt', receipt })
  reply.tell({
    type: 'result',
    result: text,
    duration_ms: answer.durationMs ?? elapsed,
    session_id,
    ...(answer.receipt.success === false && { is_error: true }),
  })
}
