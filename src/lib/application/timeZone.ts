import { MINUTE_MS } from '../base/durations'

export interface TimeZoneNeeds {
  env: NodeJS.ProcessEnv
  powerMonitor: { on(event: 'resume', listener: () => void): unknown }
}

/**
 * Node.js keeps the time zone that it found first, while the person flies on. It looks again when TZ changes, and taking
 * it out counts as a change even where there was none. A zone that was chosen for this process stays.
 */
export function renewTimeZone(env: NodeJS.ProcessEnv = process.env): void {
  if (!env.TZ) delete env.TZ
}

export function followTimeZone({ env, powerMonitor }: TimeZoneNeeds): void {
  const lookAgain = () => renewTimeZone(env)
  powerMonitor.on('resume', lookAgain)
  setInterval(lookAgain, MINUTE_MS).unref()
}
