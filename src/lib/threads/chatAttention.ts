/**
 * Which chats wait for the person: their last finished turn asks something, or has failed. That is read from the chats
 * themselves as they are listed and written, so no restart forgets a question.
 */
import { isDeepStrictEqual } from 'node:util'
import type { NotificationCenterRow, Thread, ThreadSummary } from '../../types'
import { lastTurnOutcome } from './lastTurnOutcome'

type NotedThread = Pick<Thread, 'id' | 'projectId' | 'archivedAt' | 'messages'>

type Waiting = NonNullable<ThreadSummary['lastTurn']>

/** A chat that is `done` counts as long as nobody has seen it. */
type AttentionEntry = readonly [chatId: string, status: Waiting | 'done' | (string & {})]

export type ChatAttention = ReturnType<typeof createChatAttention>

export function createChatAttention() {
  /** By project, then by chat. */
  const projects = new Map<string, ReadonlyMap<string, Waiting>>()
  const listeners = new Set<() => void>()

  function replace(projectId: string, chats: ReadonlyMap<string, Waiting>): void {
    if (isDeepStrictEqual(chats, projects.get(projectId) ?? new Map())) return
    projects.set(projectId, chats)
    for (const listener of listeners) {
      try {
        listener()
      } catch {
        // One failed listener mustn't stop the others.
      }
    }
  }

  return {
    /** All chats of the project. */
    noteSummaries(projectId: string, summaries: readonly ThreadSummary[]): void {
      const waiting = new Map<string, Waiting>()
      for (const { id, lastTurn, archivedAt } of summaries)
        if (id && lastTurn && !archivedAt) waiting.set(id, lastTurn)
      replace(projectId, waiting)
    },

    /** A chat without messages, such as a deleted one, waits for nobody. */
    noteThread({ id, projectId = '', archivedAt, messages }: NotedThread): void {
      if (!id) return
      const chats = new Map(projects.get(projectId))
      const status = archivedAt ? null : lastTurnOutcome(messages)
      if (status) chats.set(id, status)
      else chats.delete(id)
      replace(projectId, chats)
    },

    entries: (): AttentionEntry[] => [...projects.values()].flatMap(chats => [...chats]),

    /** Answers the function that takes the listener away again. */
    onChange(listener: () => void): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

const COUNTED: readonly string[] = ['needs_you', 'failed', 'done']

/** How many chats want to be looked at. One that does for two reasons counts once. */
export function chatAttentionCount(
  entries: Iterable<AttentionEntry> | Readonly<Record<string, string>>,
): number {
  const pairs = Symbol.iterator in entries ? [...entries] : Object.entries(entries)
  return new Set(pairs.flatMap(([chatId, status]) => (chatId && COUNTED.includes(status) ? [chatId] : [])))
    .size
}

/** The number on the application's icon. */
export function chatBadgeCount({
  attention = [],
  unreadRows = [],
}: {
  attention?: Iterable<AttentionEntry>
  unreadRows?: readonly (Pick<NotificationCenterRow, 'source' | 'action'> & { read?: boolean })[]
}): number {
  const unseen = unreadRows
    .filter(({ source, read }) => source === 'turn-done' && !read)
    .map(({ action }) => [action?.threadId ?? '', 'done'] as const)
  return chatAttentionCount([...attention, ...unseen])
}
