/**
 * Names the handlers behind a stall of the main loop. Only the synchronous part of a handler is timed: that is
 * what keeps every other window waiting.
 */
const SLOW_SYNC_MS = 40
const KEEP_ENTRIES = 200
const MAX_LABEL = 80
const MAX_TEXT = 300

interface SlowCall {
  label: string
  startedAt: number
  endedAt: number
}

export interface StallAttribution {
  measure<Args extends unknown[], Result>(
    label: string,
    handler: (...args: Args) => Result,
    receiver: unknown,
    args: Args,
  ): Result
  /** The slowest handlers between two moments, such as "ipc:tarquen:get-config 480ms | ipc:tarquen:x 90ms x2". */
  blame(from: number, to?: number, limit?: number): string
}

export function createStallAttribution({
  now = Date.now,
  slowMs = SLOW_SYNC_MS,
  keep = KEEP_ENTRIES,
} = {}): StallAttribution {
  const slowCalls: SlowCall[] = []
  const running = new Set<string>()

  return {
    measure(label, handler, receiver, args) {
      // A handler that runs inside another run of its own channel is part of that run's time.
      if (running.has(label)) return handler.apply(receiver, args)
      running.add(label)
      const startedAt = now()
      try {
        return handler.apply(receiver, args)
      } finally {
        running.delete(label)
        const endedAt = now()
        if (endedAt - startedAt >= slowMs) {
          slowCalls.push({ label: label.slice(0, MAX_LABEL), startedAt, endedAt })
          if (slowCalls.length > keep) slowCalls.shift()
        }
      }
    },

    blame(from, to = now(), limit = 3) {
      const byLabel = new Map<string, { ms: number; calls: number }>()
      for (const { label, startedAt, endedAt } of slowCalls) {
        if (endedAt < from || startedAt > to) continue
        const { ms, calls } = byLabel.get(label) ?? { ms: 0, calls: 0 }
        byLabel.set(label, { ms: ms + endedAt - startedAt, calls: calls + 1 })
      }
      return [...byLabel]
        .sort(([, a], [, b]) => b.ms - a.ms)
        .slice(0, limit)
        .map(([label, { ms, calls }]) => `${label} ${ms}ms${calls > 1 ? ` x${calls}` : ''}`)
        .join(' | ')
        .slice(0, MAX_TEXT)
    },
  }
}
