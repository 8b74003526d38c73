/** What is kept of a running turn for its receipt and its meter, whichever way it ends. */
import type { Escalation, ReceiptToolEvent, StreamTiming } from '../../../types'
import type { Fields } from '../../base/json/fields'
import type { ReceiptMeta } from '../../threads/turnReceipts'
import type { TurnTools } from '../cloudEngine'
import type { ConnectionContext } from '../context/connectionContext'
import type { MeteredRun, RunEnd } from '../credits/creditMeters'
import type { ReceiptFailure } from '../receipts/receiptRules'
import { type PreparedTurn, VERIFY_COMMAND } from './prepareTurn'

type Mark = Exclude<keyof StreamTiming, 'retry_count' | 'desktop_total_ms'>

export type TurnRecord = ReturnType<typeof createTurnRecord>

export function createTurnRecord(
  turn: PreparedTurn,
  connections: Promise<ConnectionContext | null>,
  { meters, neighbours, receipts }: TurnTools,
) {
  const { page, requestId, threadId } = turn.reply
  const { desktopTools } = neighbours
  const apiBase = turn.backend.billingUrl
  const elapsed = () => Date.now() - turn.startedAt
  const marks: Record<Mark, number | null> = {
    pre_stream_ms: null,
    first_event_ms: null,
    system_init_ms: null,
    first_text_ms: null,
    first_progress_ms: null,
  }

  // A backend in the cloud charges its turns itself, and a meter would charge them twice.
  const creditRun = turn.canSendLocalWorkspace && turn.backend.isLocal ? startMeter() : null
  /** Undefined until the meter has answered. */
  let run: MeteredRun | null | undefined
  creditRun?.then(
    started => {
      run = started
    },
    // The person is signed out; the turn goes on without a meter.
    () => {},
  )

  async function startMeter() {
    const { model, maxTurns, workDir: workspacePath } = turn
    return meters.startNuvro2CreditMeter({
      apiBase,
      requestId,
      threadId,
      model,
      workspacePath,
      maxTurns,
      verifyCommand: VERIFY_COMMAND,
      connectionContext: await connections,
    })
  }

  const record = {
    toolEvents: [] as ReceiptToolEvent[],
    diffs: [] as unknown[],
    checkpoint: turn.workDirExists
      ? desktopTools.createTurnCheckpoint({ sessionId: threadId, turnId: requestId })
      : null,
    escalation: undefined as Escalation | undefined,
    retries: 0,
    elapsed,

    markFirst(name: Mark): void {
      marks[name] ??= elapsed()
    },

    timing: (): StreamTiming => ({ ...marks, retry_count: record.retries, desktop_total_ms: elapsed() }),

    /** A later receipt of the turn replaces an earlier one; each keeps the way back from what was edited here. */
    writeReceipt(fields: Fields, meta: ReceiptMeta): void {
      const { checkpoint, diffs, escalation, toolEvents } = record
      const merged = {
        ...desktopTools.mergeDesktopToolEvents(fields, toolEvents, diffs),
        ...(checkpoint && diffs.length > 0 && { checkpoint_id: checkpoint.checkpointId }),
      }
      const receipt = receipts.normalizeTurnReceipt(merged, {
        ...turn.receiptBase,
        escalation,
        run_id: run?.run_id,
        verify_command: run?.verify_command,
        tool_runtime: run?.tool_runtime,
        connection_context: run?.connection_context,
        source: turn.canSendLocalWorkspace ? 'backend_tools' : 'backend_cloud_chat',
        stream_timing: record.timing(),
        ...meta,
      })
      receipts.persistAndEmitReceipt(page, requestId, receipt)
    },

    writeJudgedReceipt(fields: Fields, failure: ReceiptFailure | null): void {
      record.writeReceipt(fields, failure ?? { status: fields.success === false ? 'error' : 'ok' })
    },

    hasMeterAnswered: (): boolean => run !== undefined,

    completeMeter(end: Pick<RunEnd, 'status'> & Partial<RunEnd>): void {
      const usual = { apiBase, requestId, durationMs: elapsed(), toolCalls: 0, outputChars: 0 }
      void meters.completeNuvro2CreditMeter(creditRun, { ...usual, ...end })
    },
  }
  return record
}
