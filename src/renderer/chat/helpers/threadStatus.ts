/** What the list of chats shows of each: that it runs, waits on the person, has failed, or has an unread answer. */
import type { ThreadSummary } from '../../../types'

export type ThreadStatus = 'running' | 'needs_you' | 'failed' | 'finished'

/** By thread id, when the person last had the chat in front of them. */
export type SeenThreads = Readonly<Record<string, number>>

/** Key of the time before which every chat counts as seen. */
export const SEEN_FROM_THE_START = '*'

/** What a chat's last turn left to the person, unless they have looked since. */
function newsOf({ id, updatedAt, lastTurn }: ThreadSummary, seen: SeenThreads): ThreadStatus | undefined {
  // A question waits until it's answered; everything else is settled by a look.
  if (lastTurn === 'needs_you') return lastTurn
  return updatedAt > (seen[id] ?? seen[SEEN_FROM_THE_START] ?? 0) ? (lastTurn ?? 'finished') : undefined
}

/** An older `seen` leaves none of them out: what was seen once stays seen. */
export const chatsWithNews = (
  threadsByProject: Readonly<Record<string, readonly ThreadSummary[]>>,
  seen: SeenThreads,
): ThreadSummary[] =>
  Object.values(threadsByProject).flatMap(chats => chats.filter(chat => newsOf(chat, seen)))

export function threadStatuses(
  chats: readonly ThreadSummary[],
  runningThreads: ReadonlySet<string>,
  seen: SeenThreads,
  /** The chats that the person has in front of them. */
  watched: readonly string[],
): Record<string, ThreadStatus> {
  const seenNow = { ...seen, ...Object.fromEntries(watched.map(id => [id, Number.POSITIVE_INFINITY])) }
  const statuses: Record<string, ThreadStatus> = {}
  for (const chat of chats) {
    const news = newsOf(chat, seenNow)
    if (news) statuses[chat.id] = news
  }
  for (const threadId of runningThreads) statuses[threadId] = 'running'
  return statuses
}

/** `seen` itself when the chat was seen since its last turn. */
export const withSeen = (
  seen: SeenThreads,
  threadId: string,
  finishedAt: number | undefined,
  now: number,
): SeenThreads =>
  threadId in seen && seen[threadId]! >= (finishedAt ?? 0) ? seen : { ...seen, [threadId]: now }
