/**
 * What Codex's app server says, as far as anybody here reads it. Every field can be missing. Older versions write names
 * in snake_case, and some facts moved from a notification's own fields into its item or turn: both forms are listed.
 */

export interface CodexItem {
  id?: string
  type?: string
  item_type?: string
  status?: string

  command?: string
  cmd?: string
  path?: string
  file_path?: string
  changes?: CodexFileChange[]
  query?: string
  tool?: string
  toolName?: string
  tool_name?: string
  arguments?: Record<string, unknown>
  input?: Record<string, unknown>

  aggregatedOutput?: unknown
  aggregated_output?: unknown
  output?: unknown
  result?: unknown
  error?: CodexError | null
  exitCode?: number | null
  exit_code?: number | null

  /** A helper of the turn, and what became of it. */
  agentThreadId?: string
  agentPath?: string
  kind?: string
  model?: string | null
  /** One agent calls on others. */
  senderThreadId?: string
  receiverThreadIds?: string[]
  prompt?: string | null
  agentsStates?: Record<string, { status?: string; message?: string | null }>

  text?: string
  phase?: string | null
  /** Of a message from the person. */
  content?: unknown
}

export interface CodexFileChange {
  path?: string
  diff?: string
  kind?: { type?: string; move_path?: string | null }
}

export interface CodexError {
  message?: string
}

export interface CodexTurnRecord {
  id?: string
  status?: string
  error?: CodexError | null
  durationMs?: number | null
  items?: CodexItem[]
}

export interface CodexThread {
  id?: string
  source?: { subAgent?: { thread_spawn?: { parent_thread_id?: string } } }
  status?: { type?: string }
  turns?: CodexTurnRecord[]
}

/** The fields of all notifications together. */
export interface CodexNotice {
  threadId?: string
  turnId?: string
  turn?: CodexTurnRecord
  item?: CodexItem
  delta?: string
  summaryIndex?: number
  goal?: Record<string, unknown>
  error?: CodexError
  usage?: { totalCostUsd?: number; cost_usd?: number }
  durationMs?: number
  duration_ms?: number
}

/** The kind of an item in the older spelling, such as "command_execution". */
export const kindOf = ({ item_type, type }: CodexItem): string =>
  (item_type || type || '').replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)

/** What every conversation with a server begins with. */
export const initializeParams = (name: string) => ({
  clientInfo: { name, version: '0.1.0' },
  capabilities: { experimentalApi: true, optOutNotificationMethods: null },
})

/** What a new thread of Codex is asked for with, beside its folder. */
export const NEW_THREAD = { experimentalRawEvents: false, persistExtendedHistory: false }

/** A message to Codex from the person. */
export const textInput = (text: string) => [{ type: 'text', text, text_elements: [] }]
