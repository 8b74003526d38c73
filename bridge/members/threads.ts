import type {
  ChatDraft,
  ChatDraftChange,
  ChatSearchMatch,
  Message,
  NotificationActionPayload,
  NotificationCenterRow,
  Result,
  SavedThread,
  TeamChatBootSnapshot,
  Thread,
  ThreadListChanges,
  ThreadPart,
  ThreadSave,
  ThreadSummary,
  TurnDraft,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

interface ThreadAddress {
  projectId: string
  threadId: string
}

/** Saved chats, the search through them, and the notices that lead back to them. */
export const threads = {
  /** `latest`: a first screenful at once, to show while a long list is on its way. It may lack some, or be empty. */
  listThreads: request<{ projectId: string; only?: 'latest' }, ThreadSummary[]>().args('projectId', 'only'),
  /** `since`: the list that the window has. */
  listThreadChanges: request<{ projectId: string; since?: number }, ThreadListChanges>().args(
    'projectId',
    'since',
  ),
  /** `restId`: that of the part before. */
  loadThread: request<ThreadAddress & { restId?: number }, ThreadPart | null>().args(
    'projectId',
    'threadId',
    'restId',
  ),
  saveThread: request<{ thread: ThreadSave }, SavedThread>().args('thread'),
  upsertThreadMessage: request<ThreadAddress & { message: Message }, SavedThread | null>().args(
    'projectId',
    'threadId',
    'message',
  ),
  deleteThread: request<ThreadAddress, boolean>().args('projectId', 'threadId'),
  archiveThread: request<ThreadAddress & { archive: boolean }, boolean>().args(
    'projectId',
    'threadId',
    'archive',
  ),
  loadEarlierMessages: request<
    ThreadAddress & { loaded: number; limit?: number },
    { messages: Message[]; remaining: number; total: number }
  >().args('projectId', 'threadId', 'loaded', 'limit'),

  // What belongs to a chat and isn't in it yet.
  listChatDrafts: bareRequest<ChatDraft[]>(),
  /** Rejects when it can't be written. All other windows hear of the change. */
  keepChatDraft: request<ChatDraftChange, void>(),
  onChatDraft: event<ChatDraftChange>().held(),
  /**
   * Of one chat or of all. Each reply that was cut off goes to the first window that asks. Null when the reply of that one
   * chat is another window's.
   */
  takeCutOffTurns: request<{ key?: string }, TurnDraft[] | null>().args('key'),

  /** Pages follow it, but no service has a reason to send it. */
  onOpenThread: event<ThreadAddress & { teamMember?: string }>(),

  // A member's room: its chat is emptied into a kept one and can be taken back.
  keepDeskChat: request<
    { projectId: string; deskKey: string; messages: Message[] },
    Result<{ keptId: string | null; title?: string }>
  >().args('projectId', 'deskKey', 'messages'),
  restoreDeskChat: request<{ projectId: string; deskKey: string; keptId: string }, Thread>().args(
    'projectId',
    'deskKey',
    'keptId',
  ),
  getTeamChatBootSnapshot: request<{ projectId: string }, TeamChatBootSnapshot>()
    .on('tarquen:team-chat-boot-snapshot')
    .args('projectId'),

  searchChats: request<
    { query?: string; limit?: number; warm?: boolean },
    Result<{ results: ChatSearchMatch[]; scanned?: number; ms?: number; warmed?: boolean }>
  >(),

  listNotifications: bareRequest<NotificationCenterRow[]>().on('tarquen:notification-list'),
  markNotificationRead: request<{ id: string }, { ok: boolean }>().on('tarquen:notification-read').args('id'),
  onNotificationAction: event<NotificationActionPayload>(),
  onNotificationsChanged: event<NotificationCenterRow[]>(),
}
