import { isRecent } from '../base/durations'

export interface SharedResultCache<Result> {
  /** The result of `build`, or that of a build for the same key that still runs or has ended just now. */
  get: (key: string, build: () => Result | Promise<Result>) => Promise<Result>
  /** Forgets one key, or all of them. */
  invalidate: (key?: string) => void
}

/** Lets windows that ask for the same status at the same time share one answer. */
export function createSharedResultCache<Result>({
  ttlMs = 10_000,
  now = Date.now,
} = {}): SharedResultCache<Result> {
  const entries = new Map<string, { at: number; promise: Promise<Result> }>()
  return {
    get(key, build) {
      const known = entries.get(key)
      if (known && (!known.at || isRecent(known.at, ttlMs, now()))) return known.promise
      const entry = { at: 0, promise: Promise.resolve().then(build) }
      entries.set(key, entry)
      entry.promise.then(
        () => {
          entry.at = now()
        },
        () => {
          if (entries.get(key) === entry) entries.delete(key)
        },
      )
      return entry.promise
    },
    invalidate(key) {
      if (key === undefined) entries.clear()
      else entries.delete(key)
    },
  }
}
