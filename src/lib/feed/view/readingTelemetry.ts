/** How the person reads the feed, as counts and times. It is sent in batches, and none of its failures is ever shown. */
import type { FeedReadingEvent } from '../../../types'
import { DAY_MS } from '../../base/durations'

export interface ReadingTelemetryNeeds {
  sessionId: string
  /** Monotonic, for every duration. */
  now(): number
  /** ISO, for `at`. */
  clock(): string
  send(batch: FeedReadingEvent[]): Promise<boolean>
  visible: boolean
}

const BATCH_SIZE = 50
const QUEUE_CAP = 500
const FLUSH_MS = 5000
const LONGEST_RETRY_MS = 60_000
const FAILURE_LIMIT = 5
const LONGEST_MS = DAY_MS
const SHORTEST_DWELL_MS = 250

interface Sight {
  first?: number
  since?: number
  inView: boolean
}

export function createFeedReadingTelemetry({ sessionId, now, clock, send, visible }: ReadingTelemetryNeeds) {
  const sights = new Map<string, Sight>()
  let queue: FeedReadingEvent[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  let visibleSince = visible ? now() : null
  let visibleTotal = 0
  let endPending = true
  let stopped = false

  const visibleMs = () => Math.round(visibleTotal + (visibleSince === null ? 0 : now() - visibleSince))

  function record(event: Omit<FeedReadingEvent, 'session_id' | 'at'>): void {
    if (stopped) return
    const capped = event.ms === undefined ? event : { ...event, ms: Math.min(event.ms, LONGEST_MS) }
    queue = [...queue, { ...capped, session_id: sessionId, at: clock() }].slice(-QUEUE_CAP)
    if (queue.length >= BATCH_SIZE) flush()
    else timer ??= setTimeout(flush, FLUSH_MS)
  }

  function flush(): void {
    clearTimeout(timer)
    timer = undefined
    while (queue.length > 0) void deliver(queue.splice(0, BATCH_SIZE))
  }

  async function deliver(batch: FeedReadingEvent[]): Promise<void> {
    const isTaken = await new Promise<boolean>(resolve => resolve(send(batch))).catch(() => false)
    failures = isTaken ? 0 : failures + 1
    if (isTaken || stopped || failures > FAILURE_LIMIT) return
    queue = [...batch, ...queue].slice(0, QUEUE_CAP)
    timer ??= setTimeout(flush, Math.min(FLUSH_MS * 2 ** failures, LONGEST_RETRY_MS))
  }

  /** A stretch is open exactly while its card is in view on a visible page. */
  function follow(sight: Sight, card_id: string): void {
    if (sight.inView && visibleSince !== null) {
      if (sight.first === undefined) record({ event: 'card_seen', card_id })
      sight.first ??= now()
      sight.since ??= now()
    } else if (sight.since !== undefined) {
      const ms = Math.round(now() - sight.since)
      sight.since = undefined
      if (ms >= SHORTEST_DWELL_MS) record({ event: 'card_dwell', card_id, ms })
    }
  }

  function cardInView(id: string, inView: boolean): void {
    const sight = { ...sights.get(id), inView }
    sights.set(id, sight)
    follow(sight, id)
  }

  function setVisible(isVisible: boolean): void {
    visibleTotal = visibleMs()
    visibleSince = isVisible ? now() : null
    sights.forEach(follow)
    if (!isVisible && endPending) record({ event: 'session_end', ms: visibleTotal })
    endPending = isVisible
    if (!isVisible) flush()
  }

  return {
    start: () => record({ event: 'session_start' }),
    setVisible,
    cardInView,
    flush,

    decided(card_id: string, choice: FeedReadingEvent['choice']): void {
      const first = sights.get(card_id)?.first
      record({
        event: 'card_decide',
        card_id,
        choice,
        ...(first !== undefined && { ms: Math.max(0, Math.round(now() - first)) }),
      })
    },

    stop(): void {
      setVisible(false)
      stopped = true
      sights.clear()
    },
  }
}
