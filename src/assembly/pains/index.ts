/** The application's daily look at its own logs, of which only the timers are there from the start, and its fix runs. */
import { startPainTimers } from '../../lib/pains/finder/painTimers'
import type { Areas } from '..'
import { assembleFixRuns } from './fixRuns'

export function assemblePains(areas: Areas): void {
  assembleFixRuns(areas)
  let finder: ReturnType<typeof load> | undefined
  const load = async () => (await import('./finder')).assemblePainFinder(areas)
  startPainTimers({ painFinder: () => (finder ??= load()), sinceLaunchMs: process.uptime() * 1000 })
}
