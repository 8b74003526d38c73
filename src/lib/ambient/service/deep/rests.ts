import { HOUR_MS } from '../../../base/durations'

/**
 * A television talks all night, and each thought about it is paid. So the rest doubles after every one that brought
 * nothing new, and after every one once nobody has asked for anything in an hour; a request ends it.
 */
export function createRests(cadenceMs: number, now: () => number) {
  let askedAt = now()
  let restMs = 0
  let until = 0
  return {
    areOver: () => now() >= until,
    after({ isNews }: { isNews: boolean }): void {
      if (!isNews || now() - askedAt > HOUR_MS) restMs = Math.min(HOUR_MS, 2 * (restMs || cadenceMs))
      until = now() + restMs
    },
    end(): void {
      askedAt = now()
      restMs = 0
      until = 0
    },
  }
}
