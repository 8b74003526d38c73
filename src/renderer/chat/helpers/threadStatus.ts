/** What the list of chats tells of each: that it runs, that it waits on the person, or that it has an answer nobody has seen. */
import type { ThreadSummary } from '../../../types'

export type ThreadStatus = 'running' | 'needs_you' | 'failed' | 'finished'

/** By thread id, when the person last had the chat in front of them. */
export type SeenThreads = Readonly<Record<string, number>>

/** Whatever finished before the first note of this kind counts as seen. */
export const SEEN_FROM_THE_START = '*'

/** What a chat's last turn left to the person, unless they have looked since. */
function newsOf({ id, updatedAt, lastTurn }: ThreadSummary, seen: SeenThreads): ThreadStatus | undefined {
  // A question waits until it's answered; everything else is settled by a look.
  if (lastTurn === 'needs_you') return lastTurn
  return updatedAt > (seen[id] ?? seen[SEEN_FROM_THE_START] ?? 0) ? (lastTurn ?? 'finished') : undefined
}

/** Few, however many there are. What was seen once stays seen, so an older `seen` leaves none out. */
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

/** The very same when the chat was seen since its last turn. */
export const withSeen = (
  seen: SeenThreads,
  threadId: string,
  finishedAt: number | undefined,
  now: number,
): SeenThreads =>
  threadId in seen && seen[threadId]! >= (finishedAt ?? 0) ? seen : { ...seen, [threadId]: now }
