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

/** Saved chats, the search through them, and the notifications that lead back to them. */
export const threads = {
  /**
   * `latest` returns a first screenful at once, to show while a long list is loading. It may lack some chats, or be
   * empty.
   */
  listThreads: request<{ projectId: string; only?: 'latest' }, ThreadSummary[]>().args('projectId', 'only'),
  /** `since` names the list that the window already has. */
  listThreadChanges: request<{ projectId: string; since?: number }, ThreadListChanges>().args(
    'projectId',
    'since',
  ),
  /** `restId` comes from the previous part, and asks for the next one. */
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

  // Drafts and interrupted replies: they belong to a chat but aren't in it yet.
  listChatDrafts: bareRequest<ChatDraft[]>(),
  /** Fails if the draft can't be saved. All other windows are told of the change. */
  keepChatDraft: request<ChatDraftChange, void>(),
  onChatDraft: event<ChatDraftChange>().held(),
  /**
   * Returns the interrupted replies of one chat or of all. Each goes to the first window that asks. Null if another
   * window has that chat's reply.
   */
  takeCutOffTurns: request<{ key?: string }, TurnDraft[] | null>().args('key'),

  /** Pages listen to this event, but so far nothing sends it. */
  onOpenThread: event<ThreadAddress & { teamMember?: string }>(),

  // A member's room: when its chat is cleared, a copy is saved, which can be restored.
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
