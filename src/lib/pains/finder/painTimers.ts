import { everyNight } from '../../application/nightlyTimer'
import { HOUR_MS } from '../../base/durations'
import type { PainFinder } from './painFinder'

const FIRST_RUN_MS = 90_000
const SYNC_EVERY_MS = HOUR_MS

export interface PainTimersNeeds {
  painFinder: () => Promise<Pick<PainFinder, 'maybeRun' | 'syncHandoffs'>>
  sinceLaunchMs: number
}

/** The report is made some time after the launch, and at night. Returns the function that stops the timers. */
export function startPainTimers({ painFinder, sinceLaunchMs }: PainTimersNeeds): () => void {
  const job = (name: 'maybeRun' | 'syncHandoffs') => () =>
    void painFinder()
      .then<unknown>(finder => finder[name]())
      .catch(() => {
        // A failure is ignored, as the next interval tries again.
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
