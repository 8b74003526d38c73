import { DAY_MS } from '../../../../lib/base/durations'

/** When each awaited reply began to be awaited. The indicator may come and go while it is drawn; its count goes on. */
const starts = new Map<string, number>()

const OLDEST_MS = DAY_MS

export function resolveThinkingStart(key?: string, startedAt?: number, now = Date.now()): number {
  const isFresh = startedAt !== undefined && startedAt > 1e12 && startedAt > now - OLDEST_MS
  const start = isFresh ? Math.min(startedAt, now) : ((key ? starts.get(key) : undefined) ?? now)
  if (key) starts.set(key, start)
  return start
}

export const clearThinkingClock = (key: string): void => {
  starts.delete(key)
}
