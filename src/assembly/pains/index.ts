/** The application's daily analysis of its own logs, of which only the timers start at once, and its fix runs. */
import { startPainTimers } from '../../lib/pains/finder/painTimers'
import type { Areas } from '..'
import { assembleFixRuns } from './fixRuns'

export function assemblePains(areas: Areas): void {
  assembleFixRuns(areas)
  let finder: ReturnType<typeof load> | undefined
  const load = async () => (await import('./finder')).assemblePainFinder(areas)
  startPainTimers({ painFinder: () => (finder ??= load()), sinceLaunchMs: process.uptime() * 1000 })
}
