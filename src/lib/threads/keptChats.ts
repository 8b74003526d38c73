/**
 * Kept chats: conversations that were moved out of a room or another desk, each an archived chat of its own. A desk
 * that starts over loses nothing, and can take its conversation back.
 */
import type { Message, NuvroContext, Thread } from '../../types'

const LONGEST_ID = 120
const PAGE_SIZE = 40
const LARGEST_PAGE = 100

/** The desk as far as it is known; it may never have been saved. */
export type Desk = Partial<Thread> & Pick<Thread, 'id' | 'projectId'>

/** Both lists as one. What is stored comes first: it may hold rows that a window never saw. */
function unionMessages(stored: readonly Message[] = [], extra: readonly Message[] = []): Message[] {
  const messages = stored.filter(Boolean)
  const known = new Set(messages.map(({ id }) => id))
  for (const message of extra) {
    if (!message || (message.id && known.has(message.id))) continue
    known.add(message.id)
    messages.push(message)
  }
  return messages
}

/** A desk's conversation for keeping. Of a reply that was still on its way, the window has more than the disk. */
export function closedConversation(desk: Desk, shown: readonly Message[]): Message[] {
  const shownById = new Map(shown.map(message => [message.id, message]))
  return unionMessages(desk.messages, shown).map(message =>
    message.pending
      ? { ...(shownById.get(message.id) ?? message), pending: false, statusLabel: undefined }
      : message,
  )
}

/** Skips messages without id. */
export function holdsEveryMessage(chat: Thread, messages: readonly Message[]): boolean {
  const held = new Set(chat.messages.map(({ id }) => id))
  return messages.every(({ id }) => !id || held.has(id))
}

/** Whether the person said anything. */
export const hasPersonMessage = (messages: readonly Message[]): boolean =>
  messages.some(
    ({ role, text, parts }) =>
      role === 'user' && (text?.trim() || parts?.some(part => part.type === 'text' && part.text?.trim())),
  )

export function keptDeskChatId(deskKey: string, nowMs: number): string {
  const ending = `_kept_${nowMs.toString(36)}`
  return (deskKey || 'desk').slice(0, LONGEST_ID - ending.length) + ending
}

/** What a desk leaves behind when it starts over; null when nobody would miss it. */
export function keptDeskChatCopy(desk: Desk, shown: readonly Message[], nowMs: number): Thread | null {
  const messages = closedConversation(desk, shown)
  return hasPersonMessage(messages) ? keptFrom(desk, messages, keptDeskChatId(desk.id, nowMs), nowMs) : null
}

/** A room's archive, made if missing, with the messages that leave the room now. */
export function keepEarlierDeskMessages(
  archive: Thread | null,
  desk: Desk,
  earlier: readonly Message[],
  { id, nowMs }: { id: string; nowMs: number },
): Thread {
  if (archive) return { ...archive, messages: unionMessages(archive.messages, earlier), updatedAt: nowMs }
  // The session goes on in the room.
  const { sessionId: _, ...room } = desk
  return keptFrom(room, [...earlier], id, nowMs)
}

function keptFrom(desk: Desk, messages: Message[], id: string, nowMs: number): Thread {
  // A search for a member's room goes by these fields, and must not find a copy.
  const {
    teamMember,
    deskKey: _key,
    linkedTasks: _tasks,
    compressedBrief: _brief,
    compactedAt: _at,
    compactedTurns: _turns,
    compactedArchiveId: _archive,
    ...context
  }: NuvroContext = desk.nuvroContext ?? {}
  return {
    createdAt: nowMs,
    ...desk,
    id,
    title: desk.title || (teamMember ? `Chat with ${teamMember}` : 'Earlier chat'),
    messages,
    archivedAt: nowMs,
    updatedAt: nowMs,
    nuvroContext: { ...context, keptFromDesk: desk.id, ...(teamMember && { keptFromMember: teamMember }) },
  }
}

/** The desk with a kept chat put back before what was said since. */
export function restoreKeptDeskChat(desk: Desk, kept: Thread, nowMs: number): Thread {
  return {
    createdAt: kept.createdAt,
    ...desk,
    title: kept.title || desk.title || '',
    messages: unionMessages(kept.messages, desk.messages),
    sessionId: kept.sessionId || desk.sessionId,
    archivedAt: null,
    updatedAt: nowMs,
  }
}

export interface EarlierMessages {
  messages: Message[]
  /** How many there are before these. */
  remaining: number
  total: number
}

/** The page before the messages that a window has loaded already, counted from the latest one. */
export function earlierMessagesPage(
  archive: Thread | null,
  { loaded = 0, limit = PAGE_SIZE }: { loaded?: number; limit?: number },
): EarlierMessages {
  const messages = (archive?.messages ?? []).filter(Boolean)
  const size = Math.min(LARGEST_PAGE, Math.max(1, Math.trunc(limit) || PAGE_SIZE))
  const end = Math.max(0, messages.length - Math.max(0, Math.trunc(loaded) || 0))
  const start = Math.max(0, end - size)
  return { messages: messages.slice(start, end), remaining: start, total: messages.length }
}
