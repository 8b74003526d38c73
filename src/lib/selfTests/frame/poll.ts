import { setTimeout as sleep } from 'node:timers/promises'

/** Calls `look` until it finds something or time is up, and returns its last result. */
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
