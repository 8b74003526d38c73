import type { EngineModels } from '../lib/chat/engineModels'
import type { Backend } from './engines'
import type { Message } from './messages'
import type { ProjectNuvroSetupStatus } from './projects'
import type { ProjectTeamMember } from './team'

/** One saved chat. Times are milliseconds. */
export interface Thread extends ThreadRecord {
  /** Oldest first. */
  messages: Message[]
  /** Set on every chat of an archived member. */
  memberArchiveId?: string
  /** The chat's own `archivedAt` before its member was archived; it returns with the member. */
  memberPreviousArchivedAt?: number | null
}

/** A chat on its way to a window. */
export interface ThreadPart extends Thread {
  /** There are more messages: the window asks for them with this. */
  restId?: number
}

/** A chat as a window saves it. */
export interface ThreadSave extends Thread {
  /** These messages replace the saved ones as they are. The mark itself is never saved. */
  resetMessages?: boolean
  /** The saved messages up to this one stay as they are, and `messages` has only those behind it. */
  savedStart?: { count: number; lastId: string }
}

/** What a window hears of its save: `messages` only if they may differ from its own. */
export type SavedThread = Omit<Thread, 'messages'> & Partial<Pick<Thread, 'messages'>>

/** The row of a chat in a list. */
export interface ThreadSummary extends ThreadRecord {
  messageCount?: number
  /** The last finished turn waits on the person. */
  lastTurn?: 'needs_you' | 'failed'
}

/** What has changed of a project's list of chats. */
export interface ThreadListChanges {
  /** To be named with the next question. */
  listId: number
  /** Chats that are new or have changed. */
  rows: ThreadSummary[]
  /** The ids of chats that have left the list. Absent when the list begins anew. */
  gone?: string[]
  /** Otherwise more has changed, for the next question. */
  isComplete: boolean
}

interface ThreadRecord extends EngineModels {
  id: string
  projectId: string
  title: string
  createdAt: number
  updatedAt: number
  /** The engine's session that the next turn goes on with. */
  sessionId?: string | null
  backend?: Backend
  archivedAt?: number | null
  nuvroContext?: NuvroContext
}

/** What makes a chat more than a plain one: the member or feature it belongs to, and what it remembers. */
export interface NuvroContext {
  /** A member's slug. Its presence makes the chat a member's. */
  teamMember?: string
  /** An older chat with a member, beside the member's room. */
  separateMemberChat?: boolean
  feature?: string
  /** The room of which this chat is the desk. */
  deskKey?: string
  /** What the room remembers of the messages that were moved out. */
  compressedBrief?: string
  compactedAt?: string
  /** How many messages have been moved out in all. */
  compactedTurns?: number
  /** The kept chat that holds them. */
  compactedArchiveId?: string
  attachedDocs?: string[]
  linkedTasks?: LinkedTaskState[]
  /** Kept copies: the room and the member that they were kept from. */
  keptFromDesk?: string
  keptFromMember?: string
}

/** A task that was made from a chat, as last seen. */
export interface LinkedTaskState {
  /** The task's id, else its reference, else its chat. */
  taskId: string
  /** Such as TRQ-41. */
  taskRef?: string
  title: string
  owner?: string
  executionEngine?: string
  status?: string
  result?: string
  proof?: string
  approvalStatus?: string
  latestEventType?: string
  latestAgentProof?: string
  /** The chat in which the task runs. */
  threadId?: string
  /** The room that it came from. */
  sourceThreadId?: string
  sourceTitle?: string
  createdAt?: number
  updatedAt?: number
  doneAt?: number
}

export interface ChatSearchMatch {
  projectId: string
  threadId: string
  title: string
  teamMember?: string
  archived: boolean
  updatedAt: number
  /** Where it matched. */
  role: 'user' | 'assistant' | 'title'
  snippet: string
  /** Start and end within the snippet, the end exclusive. */
  highlights: [start: number, end: number][]
}

/** What the team chat shows first. Where a list was cut it holds the newest part, never the whole. */
export interface TeamChatBootSnapshot {
  ok: boolean
  /** Why there is nothing to show. */
  status?: 'invalid_project' | 'untrusted_sender' | (string & {})
  threads: ThreadSummary[]
  threadTotal: number
  threadsTruncated: boolean
  team: ProjectTeamMember[]
  rosterTotal: number
  rosterTruncated: boolean
  nuvroSetup: ProjectNuvroSetupStatus | null
}

/** What the application found in the project for a turn, before any engine looked. */
export interface ContextPack {
  enabled: boolean
  route: 'none' | 'fix' | 'loop' | 'loop+fix'
  content: string
  items: ContextPackItem[]
  byteLength?: number
}

export interface ContextPackItem {
  /** Relative to the project folder. */
  file: string
  /** From 1; null for an item that stands for the whole file. */
  line: number | null
  text: string
  reason: string
}
