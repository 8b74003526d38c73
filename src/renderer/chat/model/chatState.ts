/** What a window knows of its chats. Records are keyed by thread id unless their name says otherwise. */
import { withEntry, without } from '../../../lib/base/records'
import { type EngineModels, MODEL_FIELDS, type ModelField } from '../../../lib/chat/engineModels'
import { isHomePlayerThread } from '../../../lib/homePlayer/homePlayerThread'
import type {
  AcpChatStartPayload,
  Attachment,
  Backend,
  ChatWindowState,
  CodexApprovalPayload,
  CodexChatStartPayload,
  CodexSpeedMode,
  GoalCommandCard,
  Message,
  NuvroContext,
  ServerTurnOption,
  ThreadSummary,
} from '../../../types'

/** `codexModelByThread` and so on. */
type ModelsByThread = { [Field in ModelField as `${Field}ByThread`]: Record<string, string> }

export interface ChatState extends ModelsByThread {
  /** By project id, newest first. A project without an entry hasn't been listed yet. */
  threadsByProject: Record<string, ThreadSummary[]>
  /**
   * Oldest first. A chat without an entry hasn't been loaded. While a reply streams, its message stands here as it was
   * when the turn began: what has come since is in `StreamingReplies`, so that this list keeps still.
   */
  messagesByThread: Record<string, Message[]>
  /** Why a chat that was asked for can't be shown. */
  loadFailures: Record<string, 'missing' | 'failed'>
  /** Chats that couldn't be saved, with the text that tells the person. */
  saveFailures: Record<string, string>
  /** Shown when waiting messages or unsent words can't be saved. */
  draftFailure: string

  sessionByThread: Record<string, string | null>
  backendByThread: Record<string, Backend>
  contextByThread: Record<string, NuvroContext>

  /** Chats in which this window runs a turn. */
  runningThreads: ReadonlySet<string>
  /** When those turns began. */
  runStarts: Record<string, number>
  requestIdByThread: Record<string, string>
  /** The person pressed Stop and the turn hasn't ended yet. */
  stoppingThreads: ReadonlySet<string>

  /** What the person sent while a turn was running, oldest first. */
  queuedByThread: Record<string, QueuedFollowUp[]>
  /** The last waiting question that was sent without the person: they may be reading elsewhere. */
  unattendedQuestionByThread: Record<string, string>
  /** Chats whose follow-ups are on their way into the running turn. */
  steeringThreads: ReadonlySet<string>

  /** Steps that Codex may take only when the person agrees, oldest first. */
  codexApprovals: CodexApprovalPayload[]

  /** Who may change a chat, as the main process last said. Without an entry nobody else holds it. */
  windowStateByThread: Record<string, ChatWindowState>
}

/** The replies that stream at this moment, by thread id: at most one in each chat, renewed once a frame. */
export type StreamingReplies = Record<string, Message>

export interface QueuedFollowUp {
  /** Of the message that it becomes. */
  id: string
  text: string
  attachments: Attachment[]
  options: SendOptions
  /** From before a reload, a restart or another person's sign-in: it goes out only when somebody sends it. */
  isLeftOver?: boolean
}

export interface EngineChoice extends EngineModels {
  backend: Backend
}

/** What the person has set for the engines. New chats begin with it. */
export interface EngineDefaults extends EngineChoice {
  /** By model id. */
  claudeEffortByModel?: Record<string, AcpChatStartPayload['effort']>
  codexReasoningEffort?: CodexChatStartPayload['reasoningEffort']
  codexSpeedMode?: CodexSpeedMode
}

export interface SendOptions {
  targetBackend?: Backend
  targetCodexModel?: string
  targetClaudeModel?: string
  targetCursorModel?: string
  targetDevinModel?: string
  targetAntigravityModel?: string
  /** Hears the key of the conversation (`projectId:threadId`) that the message began. */
  onConversationCreated?: (conversationKey: string) => void
  threadTitle?: string
  /** Stands beside the reply while it is awaited. */
  statusLabel?: string
  /** What a new chat belongs to. */
  nuvroContext?: NuvroContext
  /** What the engine reads in place of the text. */
  modelText?: string
  /** The engine is held to reading, if it is one that can be. */
  onlyReads?: boolean
  /** What the chat shows in place of the text. */
  displayText?: string
  commandCard?: GoalCommandCard
  /** Stands between the question and its reply. */
  preface?: Message[]
  origin?: Message['origin']
  /** The person has just typed it. */
  isFromComposer?: boolean
  /** An area has taken it and sends it as its own turn: no other is asked. */
  isTaken?: boolean
  /** It goes out by itself, after the turn before it. */
  isUnattended?: boolean
  /** The ids under which it has waited. The message gets them, so that nobody takes it for unsent. */
  waitedAs?: string[]
  /** The question stands in the chat. */
  onAsked?: () => void
  /** In a member's room: the words become a task of that member, and no turn begins. */
  asTask?: boolean
  /** The task that this turn works on. */
  taskContext?: { projectPath: string; taskId: string }
  /** The project of a follow-up that was sent from somewhere else. */
  personDeskTarget?: { projectId: string }
  /** The reply is made anew where it stands, to the question that it answered. */
  redo?: { question: Message; reply: Message }
  /** The mail that the home teammate is to answer. */
  draftTarget?: string
  /** Has the last word on the reply, before it is shown as finished and saved. */
  finishReply?: (reply: Message) => Message
  /** Calls the turn off as long as it hasn't reached the engine. */
  dispatchSignal?: AbortSignal

  // For callers that have a turn run in the background.
  onBackgroundStart?: (turn: {
    requestId: string
    threadId: string
    backend: Backend
    taskContext?: SendOptions['taskContext']
  }) => void
  onBackgroundModel?: (model: string) => void
  onTextDelta?: (text: string) => void
  onServerOptions?: (options: ServerTurnOption[]) => void
  /** Hears the final text. */
  onBackgroundResult?: (text: string) => void
}

export const emptyChatState: ChatState = {
  threadsByProject: {},
  messagesByThread: {},
  loadFailures: {},
  saveFailures: {},
  draftFailure: '',
  sessionByThread: {},
  backendByThread: {},
  ...modelsByThread(() => ({})),
  contextByThread: {},
  runningThreads: new Set(),
  runStarts: {},
  requestIdByThread: {},
  stoppingThreads: new Set(),
  queuedByThread: {},
  unattendedQuestionByThread: {},
  steeringThreads: new Set(),
  codexApprovals: [],
  windowStateByThread: {},
}

/** The state change that gives a chat other messages. A chat that was never read, or was deleted, gets none. */
export const withMessages = (
  { messagesByThread }: ChatState,
  threadId: string,
  change: (messages: Message[]) => Message[],
): Pick<ChatState, 'messagesByThread'> => {
  const messages = messagesByThread[threadId]
  return { messagesByThread: withEntry(messagesByThread, threadId, messages && change(messages)) }
}

/** Forgets the chat, but notes it as `missing` for the person who may be looking at it. */
export const withoutThread = (state: ChatState, projectId: string, threadId: string): Partial<ChatState> => ({
  ...Object.fromEntries(BY_THREAD.map(name => [name, without<unknown>(state[name], threadId)])),
  ...(state.threadsByProject[projectId] && {
    threadsByProject: {
      ...state.threadsByProject,
      [projectId]: state.threadsByProject[projectId].filter(({ id }) => id !== threadId),
    },
  }),
  loadFailures: { ...state.loadFailures, [threadId]: 'missing' },
})

const BY_THREAD = [
  'messagesByThread',
  'sessionByThread',
  'backendByThread',
  ...MODEL_FIELDS.map(field => `${field}ByThread` as const),
  'contextByThread',
  'queuedByThread',
  'unattendedQuestionByThread',
] as const

/** The engine and models of a chat, as far as they have been chosen. */
export const engineOf = (state: ChatState, threadId: string): Partial<EngineChoice> => ({
  backend: state.backendByThread[threadId],
  ...Object.fromEntries(MODEL_FIELDS.map(field => [field, state[`${field}ByThread`][threadId]])),
})

/** A chat with the model on this computer. Nothing of it goes to an engine, to the cloud or into the project. */
export const staysOnDevice = (state: ChatState, id: string): boolean =>
  isHomePlayerThread({ id, backend: state.backendByThread[id], nuvroContext: state.contextByThread[id] })

/** The change of the state that gives a chat this engine. What the choice leaves open stays as it is. */
export const withEngine = (state: ChatState, threadId: string, engine: Partial<EngineChoice>) => ({
  backendByThread: withEntry(state.backendByThread, threadId, engine.backend),
  ...modelsByThread(field => withEntry(state[`${field}ByThread`], threadId, engine[field])),
})

function modelsByThread(valuesOf: (field: ModelField) => Record<string, string>): ModelsByThread {
  return Object.fromEntries(
    MODEL_FIELDS.map(field => [`${field}ByThread`, valuesOf(field)]),
  ) as ModelsByThread
}
