import type { Backend } from './engines'
import type { Attachment } from './files'
import type { Message } from './messages'
import type { NuvroTurnReceipt, ReceiptToolEvent } from './receipts'
import type { NuvroContext } from './threads'

/** What belongs to a chat and isn't in it yet. */
export interface ChatDraft {
  /** `projectId:threadId`. What belongs to a window and to no chat, such as a half-written mail, has a key of its own. */
  key: string
  unsent?: UnsentWords
  /** What waits behind a reply, oldest first. */
  queued?: WaitingMessage[]
  /** A reply that is running or was cut off. */
  turn?: TurnDraft
}

/** The parts that it names take the place of the stored ones. Null ends a turn. */
export interface ChatDraftChange extends Omit<ChatDraft, 'turn'> {
  turn?: TurnDraft | null
}

/** What stands in a composer. */
export interface UnsentWords {
  text: string
  attachments: Attachment[]
  /** Whose chat it is: that of a member isn't saved before its first message. */
  teamMember?: string
  /** To the minute, in milliseconds. */
  writtenAt?: number
}

export interface WaitingMessage {
  /** The message keeps it when it is sent, so that nothing goes out twice. */
  id: string
  text: string
  attachments: Attachment[]
  /** How it is to be sent. */
  options: object
}

export interface TurnDraft {
  projectId: string
  threadId: string
  /** The chat has a file. If that is gone, somebody has deleted the chat. */
  isSaved?: boolean
  /** Absent until the turn has been sent. */
  requestId?: string
  /** What the saved chat may lack: all messages since it was last saved before this turn, the reply included. */
  messages: Message[]
  sessionId?: string | null
  backend?: Backend
  codexModel?: string
  claudeModel?: string
  cursorModel?: string
  nuvroContext?: NuvroContext
  origin?: Message['origin']
  projectName?: string
  projectPath?: string
  /** What the engine was asked. */
  userText?: string
  startedAt?: number
  latestReceipt?: NuvroTurnReceipt
  toolEvents?: ReceiptToolEvent[]
  filesChanged?: string[]
  updatedAt: number
}
