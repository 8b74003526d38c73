import { everyNight } from '../../application/nightlyTimer'
import { HOUR_MS } from '../../base/durations'
import type { PainFinder } from './painFinder'

const FIRST_RUN_MS = 90_000
const SYNC_EVERY_MS = HOUR_MS

export interface PainTimersNeeds {
  painFinder: () => Promise<Pick<PainFinder, 'maybeRun' | 'syncHandoffs'>>
  sinceLaunchMs: number
}

/** The report comes once the launch has settled, and at night. Answers the function that ends the timers. */
export function startPainTimers({ painFinder, sinceLaunchMs }: PainTimersNeeds): () => void {
  const job = (name: 'maybeRun' | 'syncHandoffs') => () =>
    void painFinder()
      .then<unknown>(finder => finder[name]())
      .catch(() => {
        // Nobody waits for it, and the next period tries again.
      })
  const first = setTimeout(job('maybeRun'), Math.max(0, FIRST_RUN_MS - sinceLaunchMs)).unref()
  const hourly = setInterval(job('syncHandoffs'), SYNC_EVERY_MS).unref()
  const endNightly = everyNight(job('maybeRun'))
  return () => {
    clearTimeout(first)
    clearInterval(hourly)
    endNightly()
  }
}
