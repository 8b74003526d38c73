import { setTimeout as sleep } from 'node:timers/promises'

/** Looks until there is something or the time is up, and answers the last look. */
export async function poll<Found>(
  look: () => Found | Promise<Found>,
  { everyMs, withinMs }: { everyMs: number; withinMs: number },
): Promise<Found> {
  const end = Date.now() + withinMs
  for (;;) {
    const found = await look()
    if (found || Date.now() >= end) return found
    await sleep(everyMs)
  }
}
