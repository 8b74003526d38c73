import type { Escalation } from './chat'

/**
 * The lasting record of one turn: what was asked, who answered, how it went. What an engine's own receipt holds
 * beyond these fields is kept.
 */
export interface NuvroTurnReceipt {
  schema: 'tarquen.nuvro2.turn_receipt.v1' | (string & {})
  requestId?: string
  threadId?: string
  model?: string
  /** The folder the turn worked in, or a word for where it ran instead. */
  workspace?: string
  prompt?: string
  status?:
    | 'ok'
    | 'error'
    | 'timeout'
    | 'interrupted'
    | 'blocked'
    | 'empty_reply'
    | 'action_not_completed'
    | 'budget_exhausted'
    | 'tool_retry_missing'
    | 'tool_runtime_missing'
    | 'empty_backend_error'
    | 'efficiency_failed'
    | 'tool_access_regression'
    | (string & {})
  success?: boolean
  /** The backend's judgement; 100 means that the work was checked. */
  score?: number
  score_details?: {
    failures?: string[]
    tool_event_count?: number
    tool_types?: string[]
    [detail: string]: unknown
  }
  /** The final answer; it replaces the streamed text. */
  final?: string
  error?: string
  tool_events?: ReceiptToolEvent[]
  files_changed?: string[]
  diffs?: unknown[]
  patches?: unknown[]
  patch?: string
  diff?: string
  verifier?: Record<string, unknown>
  billing?: {
    endpoint?: string
    credits_charged?: number
    model?: string
    billed?: boolean
    [detail: string]: unknown
  }
  /** The badge of the receipt card. */
  expectation?: { level: 'ok' | 'warn' | 'fail' | (string & {}); label: string; detail?: string }
  latency_ms?: number
  created_at?: string
  /** Where the receipt's file lies. */
  path?: string
  /** Where the turn ran, such as `backend_tools` or `qv_cli`. */
  source?: string
  escalation?: Escalation
  run_id?: string
  verify_command?: string
  tool_runtime?: Record<string, unknown>
  connection_context?: Record<string, unknown>
  computer_context?: Record<string, unknown>
  /** Present when the turn changed local files that can be brought back. */
  checkpoint_id?: string
  stream_timing?: StreamTiming
  [detail: string]: unknown
}

export interface ReceiptToolEvent {
  tool?: string
  args?: Record<string, unknown>
  result?: unknown
  [detail: string]: unknown
}

/** Milliseconds since the turn's start; null for what never came. */
export interface StreamTiming {
  pre_stream_ms?: number | null
  first_event_ms?: number | null
  system_init_ms?: number | null
  first_text_ms?: number | null
  first_progress_ms?: number | null
  retry_count?: number
  desktop_total_ms?: number
}

/** What a person can do from the card of a turn. */
export type ReceiptAction =
  'resume' | 'retry' | 'handoff-claude' | 'handoff-codex' | 'open-settings' | 'sign-in' | 'look-around'
