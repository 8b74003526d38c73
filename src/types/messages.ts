import type { AmbientAutoAction, AmbientJob, AmbientReview } from './ambient'
import type { ChatHelperStatus, Escalation, HomeDraft, ServerTurnOption } from './chat'
import type { ComputerStep } from './computerUse'
import type { Backend } from './engines'
import type { Attachment } from './files'
import type { CodexThreadGoal, GoalProvider } from './goals'
import type { NuvroTurnReceipt } from './receipts'
import type { NativeProblemRun } from './tasks'
import type { MemberIdentity, MemberWorkCard } from './team'

/** One message of a chat, as it is shown and as it is saved. */
export interface Message {
  /** Unique within the chat. */
  id: string
  /** Of further messages that waited behind a reply and went out as one with this. */
  joinedIds?: string[]
  role: 'user' | 'assistant'
  text?: string
  /** Milliseconds; rows that the main process wrote may hold an ISO time. */
  createdAt: number | string
  /** When the present wait began, where that isn't `createdAt`. */
  waitStartedAt?: number
  attachments?: Attachment[]
  /** The reply in the order in which it came. `text` is the text of its text parts. */
  parts?: MessagePart[]
  thinking?: string
  toolCalls?: ToolCall[]
  /** Still streaming or waiting. */
  pending?: boolean
  origin?: 'voice' | 'text' | 'task' | 'recovery' | 'terminal' | 'intro'
  statusLabel?: string
  statusKind?: 'escalation'
  escalation?: Escalation
  /** How the turn ended; a code only, never read from the text. */
  turnOutcome?: TurnOutcome
  /** Why a failed turn failed. `text` ends with the same words. */
  failure?: string
  receipt?: NuvroTurnReceipt
  /** The model on this computer was asked. No other engine gets to read it, also where the chat has gone on with one. */
  staysOnDevice?: boolean
  /** US dollars. */
  cost?: number
  durationMs?: number
  meta?: RoomMessageMeta
  /** Helper agents of a Codex turn. */
  helpers?: ChatHelper[]
  codexGoal?: CodexThreadGoal
  commandCard?: GoalCommandCard
  /** The live card of a listening session. The main process writes it. */
  ambientCard?: AmbientCard
  /** When a spoken answer was given; it keeps the answer from being added twice. */
  ambientAt?: string
  /** Set while a cloud computer starts. */
  cloudWake?: CloudWakeState
  /** The engine can't run yet: what the person can do about it. */
  setup?: { backend: Backend; action: 'install-engine' | 'sign-in'; lookAround?: boolean }
  serverOptions?: ServerTurnOption[]
  serverOptionsPrompt?: string
  visualSummary?: VisualSummary
  /** Rows of a member's runs: why the member is blocked. */
  memberTickBlockedReason?: string
}

export type TurnOutcome = 'needs_you' | 'failed' | 'done' | 'stopped'

export type MessagePart =
  | { id: string; type: 'text'; text: string }
  /** A copy of the tool call with the same id. */
  | { id: string; type: 'tool'; tool: ToolCall }

export interface ToolCall {
  /** The engine's id, made unique within the message. */
  id?: string
  label: string
  /** The result has arrived. */
  done: boolean
  failed?: boolean
  /** It failed because the person said no: nothing ran. */
  declined?: boolean
  startedAt?: number
  endedAt?: number
  /** Another engine was asked. */
  handoff?: EngineHandoff
  cliActivity?: CliActivity
  choices?: AskQuestionChoice[]
  plan?: string
  computer?: ComputerStep
  /** Stands for a call that was never seen, only its result. Never saved. */
  streamResultOnly?: boolean
}

export interface EngineHandoff {
  caller: string
  /** Display names. */
  engines: string[]
  kind: 'ask' | 'build' | 'review'
  task: string
  model?: string
  response?: string
  received?: boolean
  failed?: boolean
}

/** What a recognised command line does. */
export type CliActivity =
  | { kind: 'nuvro'; subject: string }
  | { kind: 'memory-search' }
  | { kind: 'memory-read'; subject?: string }
  | { kind: 'engine'; engine: 'Claude' | 'Devin'; model: string }

/** A question that the engine asks the person. */
export interface AskQuestionChoice {
  question: string
  header: string
  multiSelect: boolean
  options: { label: string; description: string }[]
}

export interface ChatHelper {
  id: string
  status: ChatHelperStatus
  model: string
  task: string
  startedAt?: number
  endedAt?: number
  finalResponse?: true
  response?: string
  enginesUsed?: string[]
  /** Helpers that it wrote to; null stands for the lead chat. */
  contacts?: (string | null)[]
  /** When, one time for each of `contacts`. */
  contactTimes?: (number | null)[]
}

/** A goal that the person gave by command. */
export interface GoalCommandCard {
  kind: 'codex_goal'
  /** `queue` doesn't make it the chat's goal yet. */
  action: 'start' | 'replace' | 'queue'
  provider?: GoalProvider
  objective: string
  hiddenPrompt?: string
}

export interface CloudWakeState {
  startedAt: number
  expectedMs: number
  /** The computer's name. */
  name?: string
}

export interface VisualSummary {
  status: 'generating' | 'done' | 'error'
  dataUrl?: string
  path?: string
  prompt?: string
  model?: string
  error?: string
  generatedAt?: string
}

/** What a message of a member's room says beside its text. */
export interface RoomMessageMeta {
  kind?:
    | 'task_created'
    | 'task_started'
    | 'task_update'
    | 'task_status'
    | 'member_stream'
    | 'member_next_run'
    | 'member_chat_inbox'
    | 'member_room_compacted'
    | 'supervisor_update'
    | 'background_result'
    | 'ambient'
    | 'ambient_answer'
    | (string & {})
  /** The run's last word. */
  final?: boolean
  /** The turn whose job went on in the background. */
  requestId?: string
  taskId?: string
  taskRef?: string
  taskTitle?: string
  taskOwner?: string
  taskEngine?: string
  taskStatus?: string
  /** The chat in which the task runs. */
  threadId?: string
  supervisorDecision?: 'next' | 'wait' | 'ask' | 'stop'
  supervisorReason?: string
  voiceTranscript?: VoiceTranscript
  memberIdentity?: MemberIdentity
  memberActivity?: MemberActivity
  memberWorkCard?: MemberWorkCard
  memberRun?: MemberRunMeta
  /** Names the usage limit that a note tells of. */
  engineLimitKey?: string
  nativeProblemRun?: NativeProblemRun
  homeDraft?: HomeDraft
}

export interface VoiceTranscript {
  sessionId: string
  speakerLabel?: string
  fragments: { delta: string; startMs?: number; endMs?: number; eventId?: string }[]
}

/** What a member is doing right now. */
export interface MemberActivity {
  engine: string
  model: string
  narration: string
  filePath?: string
  droppedCount: number
}

/** Marks a message that only the main process writes. */
export interface MemberRunMeta {
  owner: 'main'
  slug: string
  /** Rises with every write; the copy with the higher number is the newer one. */
  seq: number
  runId?: string
  status?: string
  startedAt?: number
  updatedAt?: number
  finishedAt?: number | null
  receiptFinishedAt?: number | string | null
  waitKey?: string
  /** For whoever looks into the run, never shown. */
  failureReason?: string
}

/** A listening session as its chat shows it. */
export interface AmbientCard {
  status: 'listening' | 'quiet' | 'mic' | 'ended'
  privateMode: boolean
  progressLine: string
  /** What is wrong with the microphone; empty when it works. */
  micMessage: string
  preset: string
  startedAt: string | null
  updatedAt: number
  endedAt: number | null
  livePath: string | null
  dir: string | null
  date: string | null
  review: AmbientReview | null
  reviewOnly: boolean
  linesHeard: number
  answers: number
  /** How often the slower engine has thought along. */
  thoughts: number
  creditsSpent: number | null
  lastLines: HeardLine[]
  /** The same, with fragments of one sentence joined. */
  displayLines: HeardLine[]
  ideas: { title: string; why: string }[]
  autoActions: AmbientAutoAction[]
  answerItems: { id: string; label: string; line: string }[]
  jobs: AmbientJob[]
}

export interface HeardLine {
  at: string
  text: string
}
