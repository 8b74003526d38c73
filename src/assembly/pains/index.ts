/** The application's daily look at its own logs. Only the timers are there from the start. */
import { startPainTimers } from '../../lib/pains/finder/painTimers'
import type { Areas } from '..'

export function assemblePains(areas: Areas): void {
  let finder: ReturnType<typeof load> | undefined
  const load = async () => (await import('./finder')).assemblePainFinder(areas)
  startPainTimers({ painFinder: () => (finder ??= load()), sinceLaunchMs: process.uptime() * 1000 })
}
