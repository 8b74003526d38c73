/** Within one page: the feed tells what it shows, and the Orb or a typed command asks something of it. */

export interface FeedSnapshot {
  projectId: string
  goal: string
  awake: string[]
  thinking: boolean
  waitingOnYou: number
  /** The topmost. */
  cards: FeedCardSummary[]
}

export interface FeedCardSummary {
  title: string
  author: string
  needsDecision: boolean
  state: string
}

export type FeedCommand = { type: 'refresh' } | { type: 'set-goal'; text: string }

export const SNAPSHOT_CARDS = 5
const MOST_WAITING = 4
const LONGEST_WAIT_MS = 10_000

export type FeedSnapshotRelay = ReturnType<typeof createFeedSnapshotRelay>

export function createFeedSnapshotRelay(now = Date.now) {
  let snapshot: FeedSnapshot | null = null
  let listener: ((command: FeedCommand) => void) | undefined
  /** A command usually comes a moment before the view that it opens. */
  let waiting: { command: FeedCommand; at: number }[] = []
  const stillWaiting = () => waiting.filter(({ at }) => now() - at < LONGEST_WAIT_MS)

  return {
    setFeedSnapshot(next: FeedSnapshot | null): void {
      snapshot = next && { ...next, cards: next.cards.slice(0, SNAPSHOT_CARDS) }
    },

    readFeedSnapshot: (projectId?: string): FeedSnapshot | null =>
      !projectId || snapshot?.projectId === projectId ? snapshot : null,

    sendFeedCommand(command: FeedCommand): void {
      if (listener) listener(command)
      else waiting = [...stillWaiting(), { command, at: now() }].slice(-MOST_WAITING)
    },

    /** Only the latest listener counts. */
    listenFeedCommands(next: (command: FeedCommand) => void): () => void {
      listener = next
      const due = stillWaiting()
      waiting = []
      for (const { command } of due) next(command)
      return () => {
        if (listener === next) listener = undefined
      }
    },
  }
}
