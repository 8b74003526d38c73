/** The receipt of a turn that was cut off: what was asked, how far it came, and what it had changed by then. */
import type { Message, NuvroTurnReceipt, ReceiptToolEvent, TurnDraft } from '../../../../types'
import { stripInterruptedMarker, TURN_INTERRUPTED_TEXT, VOICE_TURN_INTERRUPTED_TEXT } from './interruptedText'

export function buildInterruptedTurnReceipt(draft: TurnDraft, nowMs: number): NuvroTurnReceipt {
  const reply = draft.messages.findLast(message => message.role === 'assistant' && message.pending)
  const question = draft.messages.findLast(message => message.role === 'user' && message.text?.trim())
  const known = reply?.receipt ?? draft.latestReceipt
  const isVoice = draft.origin === 'voice'
  const updatedAt = draft.updatedAt || nowMs
  return {
    schema: 'tarquen.interrupted_turn_receipt.v1',
    ...known,
    requestId: draft.requestId ?? `interrupted_${draft.threadId}_${updatedAt}`,
    threadId: draft.threadId,
    model: draft.backend ?? known?.model ?? 'unknown',
    workspace: draft.projectPath ?? known?.workspace ?? '',
    prompt: draft.userText || question?.text || known?.prompt || '',
    status: 'interrupted',
    success: false,
    error: known?.error ?? (isVoice ? VOICE_TURN_INTERRUPTED_TEXT : TURN_INTERRUPTED_TEXT),
    final: stripInterruptedMarker(reply?.text ?? '') || known?.final || '',
    tool_events: known?.tool_events ?? draft.toolEvents ?? (reply ? receiptToolEventsFromMessage(reply) : []),
    files_changed: known?.files_changed ?? draft.filesChanged ?? [],
    expectation: {
      level: 'fail',
      label: 'Needs recovery',
      detail: 'Interrupted before final answer.',
      ...known?.expectation,
    },
    latency_ms: draft.startedAt ? Math.max(0, nowMs - draft.startedAt) : known?.latency_ms,
    created_at: known?.created_at ?? new Date(updatedAt).toISOString(),
    source: isVoice ? 'voice_active_turn_draft' : 'active_turn_draft',
  }
}

/** A label begins with what was done: "Reading a.ts". */
export const receiptToolEventsFromMessage = (reply: Message): ReceiptToolEvent[] =>
  (reply.toolCalls ?? []).map(({ id, label, done, failed }) => ({
    type: 'tool',
    id,
    tool: label,
    result: { status: failed ? 'failed' : done ? 'done' : 'pending' },
  }))
