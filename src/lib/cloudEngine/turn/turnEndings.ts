/** The ways in which a streamed turn ends: what the window hears, and what is written down. */
import { friendlyNuvro2Error } from '../../backend/failureWording'
import { type Fields, numberOf, textOf } from '../../base/json/fields'
import { type CompletedReply, tellReplacement } from '../../chat/replyCompletion'
import { STOPPED_BY_USER } from '../../chat/sharedTexts'
import { nuvro2NoReasonLine } from '../../chat/turnOutcome'
import { nuvro2StepLimitEnding } from '../context/workContinuation'
import { classifyReceiptFailure, EMPTY_REPLY } from '../receipts/receiptRules'
import type { PreparedTurn } from './prepareTurn'
import type { TurnRecord } from './turnRecord'

/** The stream is over. `receipt` is the backend's last, already written; empty when it sent none. */
export function endAnswered(
  { reply }: PreparedTurn,
  record: TurnRecord,
  answer: CompletedReply,
  receipt: Fields,
) {
  const failure = answer.ok ? classifyReceiptFailure(receipt) : EMPTY_REPLY
  const ok = !failure && receipt.success !== false
  const stepLimit = nuvro2StepLimitEnding(receipt)

  record.completeMeter({
    status: ok ? 'finished' : 'error',
    toolCalls: Array.isArray(receipt.tool_events)
      ? receipt.tool_events.length
      : (numberOf(receipt.tool_calls) ?? 0),
    outputChars: textOf(receipt.final).length,
    error: failure?.error ?? textOf(receipt.error),
  })
  if (!answer.ok) record.writeJudgedReceipt(receipt, failure)

  tellReplacement(reply, answer)
  const lastLine = stepLimit?.line ?? nuvro2NoReasonLine({ ok, classifiedStatus: failure?.status })
  if (lastLine) reply.tell({ type: 'text_delta', content: `\n\n${lastLine}`, index: 0 })
  if (stepLimit) reply.tell({ type: 'options', options: [stepLimit.option] })

  const { system_init_ms: _, ...streamTiming } = record.timing()
  reply.end({
    ok,
    error: answer.error,
    backend_stream: true,
    score: receipt.score,
    status: failure?.status,
    ...(stepLimit && { stopReason: 'step_limit' }),
    streamTiming,
  })
}

export function endFailed({ reply, backend }: PreparedTurn, record: TurnRecord, cause: unknown): void {
  console.error('[nuvro2] turn failed', cause)
  const error = friendlyNuvro2Error(cause)
  if (record.hasMeterAnswered()) record.completeMeter({ status: 'error', error })
  record.writeReceipt({}, { status: 'error', success: false, error, latency_ms: record.elapsed() })
  reply.fail(error, { backendUrl: backend.url })
}

export function endStopped({ reply }: PreparedTurn, record: TurnRecord): void {
  const [error, latency] = ['Stopped by user', record.elapsed()]
  record.writeReceipt(
    {},
    { status: 'interrupted', success: false, error, latency_ms: latency, source: 'abort' },
  )
  record.completeMeter({ status: 'aborted', durationMs: latency, error })
  reply.tell({ type: 'result', result: STOPPED_BY_USER, duration_ms: latency })
  reply.end({ aborted: true })
}
