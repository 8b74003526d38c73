/** What the list of chats tells of each: that it runs, that it waits on the person, or that it has an answer nobody has seen. */
import type { ThreadSummary } from '../../../types'

export type ThreadStatus = 'running' | 'needs_you' | 'failed' | 'finished'

/** A chat's last turn. */
export interface ThreadFacts {
  finishedAt: number
  /** What the turn left to the person. */
  leaves?: ThreadSummary['lastTurn']
}

/** By thread id, when the person last had the chat in front of them. */
export type SeenThreads = Readonly<Record<string, number>>

/** Whatever finished before the first note of this kind counts as seen. */
export const SEEN_FROM_THE_START = '*'

export interface ThreadStatusInputs {
  /** News of turns that the summaries don't tell yet. */
  recentActivity?: readonly ({ threadId: string } & ThreadFacts)[]
  runningThreads: ReadonlySet<string>
  threadsByProject: Readonly<Record<string, readonly ThreadSummary[]>>
}

export function threadFacts({
  threadsByProject,
  recentActivity = [],
}: Pick<ThreadStatusInputs, 'threadsByProject' | 'recentActivity'>): Record<string, ThreadFacts> {
  const summaries = Object.values(threadsByProject).flat()
  return Object.fromEntries([
    ...summaries.map(({ id, updatedAt, lastTurn }) => [id, { finishedAt: updatedAt, leaves: lastTurn }]),
    ...recentActivity.map(({ threadId, ...facts }) => [threadId, facts]),
  ])
}

export function threadStatuses(
  facts: Readonly<Record<string, ThreadFacts>>,
  runningThreads: ReadonlySet<string>,
  seen: SeenThreads,
  /** The chat that the person is looking at. */
  watched: string | undefined,
): Record<string, ThreadStatus> {
  const seenAt = (threadId: string) =>
    threadId === watched ? Number.POSITIVE_INFINITY : (seen[threadId] ?? seen[SEEN_FROM_THE_START] ?? 0)
  const statuses: Record<string, ThreadStatus> = {}
  for (const [threadId, { finishedAt, leaves }] of Object.entries(facts)) {
    // A question waits until it's answered; everything else is settled by a look.
    if (leaves === 'needs_you') statuses[threadId] = leaves
    else if (finishedAt > seenAt(threadId)) statuses[threadId] = leaves ?? 'finished'
  }
  for (const threadId of runningThreads) statuses[threadId] = 'running'
  return statuses
}

/** The few chats that can still have news. What was seen once stays seen, so an older `seen` leaves none out. */
export function unsettledFacts(
  facts: Readonly<Record<string, ThreadFacts>>,
  seen: SeenThreads,
): Record<string, ThreadFacts> {
  const withNews = Object.keys(threadStatuses(facts, new Set(), seen, undefined))
  return Object.fromEntries(withNews.map(threadId => [threadId, facts[threadId]!]))
}

/** The very same when the chat was seen since its last turn. */
export const withSeen = (
  seen: SeenThreads,
  threadId: string,
  finishedAt: number | undefined,
  now: number,
): SeenThreads =>
  threadId in seen && seen[threadId]! >= (finishedAt ?? 0) ? seen : { ...seen, [threadId]: now }
