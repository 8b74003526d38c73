/**
 * The lasting record of each chat turn: what was asked, who answered and how it went, one file for each, on this
 * computer only.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { NuvroTurnReceipt } from '../../types'
import type { SendChatEvent } from '../application/requests/chatBroadcast'
import { DAY_MS } from '../base/durations'
import type { QueueFileWrite } from '../base/files/fileQueue'
import { removeOld } from '../base/files/removeOld'
import { textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { truncate } from '../base/text/plainText'
import { normalizeEscalationMetadata } from '../chat/escalation'
import { classifyReceiptFailure, receiptExpectation } from '../cloudEngine/receipts/receiptRules'
import type { Page } from '../security/pages'
import type { LogTelemetry } from '../telemetry/logTelemetry'

const LONGEST_PROMPT = 8000
/** After the last turn of a chat. */
const KEPT_MS = 90 * DAY_MS

/** What a lane knows of its turn. It counts before what the engine's own receipt says. */
export type ReceiptMeta = Pick<
  NuvroTurnReceipt,
  | 'requestId'
  | 'threadId'
  | 'model'
  | 'workspace'
  | 'prompt'
  | 'status'
  | 'success'
  | 'final'
  | 'error'
  | 'source'
  | 'latency_ms'
  | 'run_id'
  | 'verify_command'
  | 'tool_runtime'
  | 'connection_context'
  | 'computer_context'
  | 'stream_timing'
> & { escalation?: unknown }

export interface TurnReceiptsNeeds {
  receiptsFolder: string
  queueFileWrite: QueueFileWrite
  logTelemetry: LogTelemetry
  sendChatEvent: SendChatEvent
  /** Windows show receipts, which are meant for the people who build the application. */
  showInternalReceipts: boolean
  now?: () => number
}

export type TurnReceipts = ReturnType<typeof createTurnReceipts>

export function createTurnReceipts({
  receiptsFolder,
  queueFileWrite,
  logTelemetry,
  sendChatEvent,
  showInternalReceipts,
  now = Date.now,
}: TurnReceiptsNeeds) {
  function normalizeTurnReceipt(value: unknown, meta: ReceiptMeta = {}): NuvroTurnReceipt {
    const raw: Partial<NuvroTurnReceipt> = isRecord(value) ? value : {}
    const failure = classifyReceiptFailure(raw, meta)
    const hasFailed = raw.success === false || Boolean(meta.error)
    const receipt: NuvroTurnReceipt = {
      schema: 'tarquen.nuvro2.turn_receipt.v1',
      ...raw,
      requestId: meta.requestId || raw.requestId,
      threadId: meta.threadId || raw.threadId,
      model: meta.model || textOf(raw.model_spec) || raw.model,
      workspace: meta.workspace || raw.workspace,
      prompt: truncate(textOf(meta.prompt) || textOf(raw.prompt), LONGEST_PROMPT, '\n[truncated]'),
      status: failure?.status ?? (meta.status || (hasFailed ? 'error' : 'ok')),
      success: failure?.success ?? meta.success ?? raw.success,
      final: meta.final || raw.final || '',
      error: failure?.error ?? (meta.error || raw.error),
      source: meta.source || raw.source || 'nuvro2',
      created_at: raw.created_at || new Date(now()).toISOString(),
      latency_ms: raw.latency_ms ?? meta.latency_ms,
      run_id: meta.run_id || raw.run_id,
      verify_command: meta.verify_command || raw.verify_command,
      tool_runtime: raw.tool_runtime || meta.tool_runtime,
      connection_context: raw.connection_context || meta.connection_context,
      computer_context: raw.computer_context || meta.computer_context,
      stream_timing: raw.stream_timing || meta.stream_timing,
      escalation: normalizeEscalationMetadata(meta.escalation) ?? normalizeEscalationMetadata(raw.escalation),
    }
    return { ...receipt, expectation: receiptExpectation(receipt) }
  }

  let isSwept = false
  const folderOf = (threadId: unknown) => join(receiptsFolder, safeFilePart(threadId))

  /** Answers the receipt with the path of its file, which is still being written. */
  function writeTurnReceipt(receipt: NuvroTurnReceipt): NuvroTurnReceipt {
    const turn = safeFilePart(receipt.requestId || now())
    const path = join(folderOf(receipt.threadId), `${turn}.json`)
    const saved = { ...receipt, path }
    // Once in the application's life is enough.
    if (!isSwept) void removeOld(receiptsFolder, { olderThanMs: KEPT_MS, nowMs: now() })
    isSwept = true
    void queueFileWrite(path, JSON.stringify(saved, null, 2))
    return saved
  }

  return {
    normalizeTurnReceipt,

    /** They hold what was asked and answered, so they go with the chat. */
    removeReceipts: (threadId: string): Promise<void> =>
      rm(folderOf(threadId), { recursive: true, force: true }),

    /** Writes the receipt and tells the log, and the window where receipts are shown. */
    persistAndEmitReceipt(page: Page, requestId: string, receipt: NuvroTurnReceipt): NuvroTurnReceipt {
      const saved = writeTurnReceipt(receipt)
      const { escalation, stream_timing = null } = saved
      logTelemetry('turn_receipt', {
        ...loggedFacts(saved),
        requestId,
        score: saved.score,
        failures: saved.score_details?.failures ?? [],
        streamTiming: stream_timing,
        ...(escalation && { escalation }),
      })
      if (showInternalReceipts) {
        const data = {
          type: 'receipt',
          receipt: saved,
          stream_timing: stream_timing && { ...stream_timing },
        } as const
        sendChatEvent(
          page,
          { type: 'data', requestId, threadId: saved.threadId, data },
          { requestId, backend: 'nuvro2' },
        )
      }
      return saved
    },

    /** For a turn that a reload or a crash cut off: what its window still knew of it. */
    persistInterruptedTurnReceipt(draft: unknown): NuvroTurnReceipt {
      const { requestId, threadId, model, workspace, prompt, error, source }: Partial<NuvroTurnReceipt> =
        isRecord(draft) ? draft : {}
      const saved = writeTurnReceipt(
        normalizeTurnReceipt(draft, {
          requestId,
          threadId,
          model,
          workspace,
          prompt,
          status: 'interrupted',
          success: false,
          error: error || 'Turn interrupted before completion.',
          source: source || 'active_turn_draft',
        }),
      )
      logTelemetry('turn_receipt', loggedFacts(saved))
      return saved
    },
  }
}

/** Any value as one part of a path. A name of dots alone would lead out of its folder. */
export function safeFilePart(value: unknown, fallback = 'default'): string {
  const name = String(value ?? '')
    .replace(/[^\w.-]/g, '_')
    .slice(0, 120)
  return /^\.*$/.test(name) ? fallback : name
}

function loggedFacts(receipt: NuvroTurnReceipt) {
  const { requestId, threadId, status, model, expectation, error, source, latency_ms, path } = receipt
  return {
    requestId,
    threadId,
    status,
    model,
    expectation,
    error,
    source,
    latencyMs: latency_ms,
    toolCount: receipt.tool_events?.length ?? 0,
    filesChanged: receipt.files_changed?.length ?? 0,
    path,
  }
}
