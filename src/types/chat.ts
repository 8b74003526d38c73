/**
 * What a window hears about chats. Every engine lane tells a running turn in the same events, whatever the engine's
 * own stream looks like. Names in snake_case are the engines' own and travel unchanged.
 */
import type { CodexThreadGoal } from './goals'
import type { Message } from './messages'
import type { PermissionMomentPayload } from './projects'
import type { NuvroTurnReceipt } from './receipts'
import type { ThreadSummary } from './threads'

export type ChatEventEnvelope =
  | { type: 'data'; requestId: string; threadId?: string; data: TarquenEvent }
  /** The first `end` or `error` closes the turn; the window ignores what follows for that request. */
  | { type: 'end'; requestId: string; threadId?: string }
  | { type: 'error'; requestId: string; threadId?: string; error: string }
  | { type: 'codex-approval'; requestId: string; threadId: string; data: CodexApprovalPayload }
  /** A Codex goal changed while no turn of its chat streams, or is no longer active. */
  | { type: 'codex-goal-status'; requestId?: undefined; threadId: string; data: CodexThreadGoal }
  /** A step of an earlier reply has ended only now. */
  | { type: 'late-result'; requestId?: undefined; threadId: string; data: ToolResult }
  | { type: 'permission-moment'; requestId?: string; threadId?: string; data: PermissionMomentPayload }
  | ThreadMessageEnvelope
  /** A chat is gone, whoever deleted it. */
  | { type: 'thread-deleted'; requestId?: undefined; threadId: string; projectId: string }

/** A message that the main process wrote into a chat by itself. */
export interface ThreadMessageEnvelope {
  type: 'thread-message'
  requestId?: undefined
  threadId: string
  projectId: string
  message: Message
  thread: ThreadSummary
  /** Replaces a message with the same id; without it the window keeps the one it has. */
  upsert?: boolean
  /** With `upsert`: the message moves to the bottom. */
  moveToEnd?: boolean
  removeIds?: string[]
}

/**
 * One event of a running turn. `index` numbers a block of the reply within the turn; a delta may name a block that
 * no start opened. A type that isn't listed here can arrive from a remote engine and changes nothing.
 */
export type TarquenEvent =
  | SystemInitEvent
  | { type: 'local_started'; cwd?: string }
  | { type: 'codex_helpers'; updates: ChatHelperUpdate[] }
  | {
      type: 'codex_goal'
      action: 'updated' | 'cleared'
      threadId?: string
      turnId?: string | null
      goal?: CodexThreadGoal
    }
  | { type: 'text_start'; index: number }
  | { type: 'text_delta'; content: string; index: number }
  /** The reply text so far is void; `cap` marks an answer that is sent again, trimmed to whole sentences. */
  | { type: 'text_reset'; reason?: 'cap' | (string & {}) }
  /** Told before a tool call: live progress, never part of the answer. */
  | { type: 'progress_text'; content: string; index?: number }
  | { type: 'options'; prompt?: string; options?: ServerTurnOption[] }
  | { type: 'thinking_start'; index: number }
  | { type: 'thinking_delta'; content: string; index: number }
  | { type: 'block_stop'; index: number }
  | { type: 'assistant_blocks'; blocks: ToolUseBlock[] }
  | { type: 'tool_results'; results: ToolResult[] }
  | ToolCallEvent
  | ToolResultEvent
  | { type: 'receipt'; receipt: NuvroTurnReceipt; stream_timing?: Record<string, unknown> | null }
  | ResultEvent
  | StatusEvent
  | {
      type: 'cloud_computer'
      state: 'waking' | 'ready' | 'failed'
      /** Since the wake began. */
      elapsedMs?: number
      /** How long a start usually takes. */
      expectedMs?: number
    }
  | ({ type: 'home_draft' } & Omit<HomeDraft, 'note' | 'flagged'>)
  | { type: 'home_draft_note'; note: string; flagged?: string[] }
  /** A streamed piece that wasn't JSON; it counts as reply text. */
  | { type?: undefined; chunk: string }
  /** One notice line for the running turn, such as a usage limit. */
  | { type?: undefined; status: string }

/** The engine's session is ready. Lanes add facts of their own, which a window may show. */
export interface SystemInitEvent {
  type: 'system_init'
  /** What a later turn sends back to resume; null where the engine keeps none. */
  session_id?: string | null
  model?: string
  cwd?: string
  codexProfileId?: string
  claudeProfileId?: string
  claudeAccountLabel?: string
  claudeConfigDir?: string
  slash_commands?: string[]
  skills?: string[]
  skillInventoryPath?: string
  skillManifestCount?: number
  skillRootCount?: number
  skillRawManifestCount?: number
  skillDuplicateSourceCount?: number
  [fact: string]: unknown
}

/** The turn's final answer. It repeats what was streamed; empty means that the streamed text is the answer. */
export interface ResultEvent {
  type: 'result'
  /** "[stopped by user]" marks a stopped turn. */
  result?: string
  /** US dollars. */
  cost_usd?: number
  duration_ms?: number
  session_id?: string | null
  is_error?: boolean
  api_error_status?: number | string | null
  terminal_reason?: string
  [fact: string]: unknown
}

export interface StatusEvent {
  type: 'status'
  message?: string
  /** Seconds. */
  budget_s?: number
  /** The turn was handed to a stronger model. */
  kind?: 'escalation'
  escalation?: Escalation
}

export interface Escalation {
  reason?: string
  to_model_spec?: string
}

export interface ToolUseBlock {
  type: 'tool_use'
  /** `Bash`, `Edit`, `Read`, `Write`, `Grep`, `Glob` and `WebSearch` where the engine has such a tool, else its own name. */
  tool: string
  input: Record<string, unknown>
  /** Unique within the turn. */
  id: string
  /** Says more about a call that was told before its input was known. */
  isUpdate?: true
}

export interface ToolResult {
  type: 'tool_result'
  /** The `id` of the tool call that it answers. */
  tool_use_id: string
  content: string
  is_error?: boolean
  /** With `is_error`: the person said no, and nothing ran. */
  declined?: boolean
}

/** One tool call as remote engines send it: its id under any of the three id fields, its name under `tool` or `name`. */
export interface ToolCallEvent {
  type: 'tool_call'
  id?: string
  tool_use_id?: string
  tool_call_id?: string
  tool?: string
  name?: string
  input?: Record<string, unknown>
}

/** Belongs to the tool call whose id is any of its three ids, else to the one of the same `tool`. */
export interface ToolResultEvent {
  type: 'tool_result'
  id?: string
  tool_use_id?: string
  tool_call_id?: string
  tool?: string
  content?: unknown
  is_error?: boolean
}

/** A reply that the engine offers to the person. */
export interface ServerTurnOption {
  id: string
  label: string
  /** Sent as the person's next message when the option is taken. */
  message: string
  kind?: 'talk' | 'mission'
  /** Missions: what a card asks first; nothing is sent until the person confirms. */
  confirm?: string
  /** Missions: the engine lane that the backend chose, shown as a badge. */
  lane?: string
}

/** The on-device teammate's draft of a reply to a mail; the body is the message's text. */
export interface HomeDraft {
  /** Display name or address. */
  to: string
  subject: string
  /** The mail that it answers. */
  id?: string
  /** That mail came from a sender who reads no replies. */
  noReply?: boolean
  options?: HomeDraftOption[]
  note?: string
  /** Sentences that give a reason which the person never gave. */
  flagged?: string[]
}

/** Another mail that the draft could answer. */
export interface HomeDraftOption {
  id: string
  to: string
  subject: string
  when?: string
  noReply?: boolean
}

/** `unknown`: the application stopped watching before the helper told how it ended. */
export type ChatHelperStatus = 'starting' | 'working' | 'finished' | 'failed' | 'stopped' | 'unknown'

/** News of a helper agent that a Codex turn started. */
export interface ChatHelperUpdate {
  /** The helper's Codex thread. */
  id: string
  /** Absent: as last known. */
  status?: ChatHelperStatus
  at: number
  /** A follow-up set the helper working again. */
  restarted?: boolean
  /** `response` is its last word. */
  finalResponse?: boolean
  model?: string
  task?: string
  response?: string
  /** Other engines that the helper ran, each as "engine · model". */
  enginesUsed?: string[]
  /** Helpers that it wrote to; null stands for the lead chat. */
  contacts?: (string | null)[]
}

/** A step that Codex may take only when the person agrees. */
export interface CodexApprovalPayload {
  id: string
  requestId: string
  threadId: string
  title: string
  reason: string
  /** The command with its folder, or the changed files with their diffs. */
  detail: string
  /** False when there is too little to judge by: then it can only be declined. */
  canApprove: boolean
  /** Answered or withdrawn. */
  resolved?: boolean
}
