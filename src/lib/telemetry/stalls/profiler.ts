import type { Profiler } from 'node:inspector'

/**
 * Gives ten samples even for the shortest reported freeze. Each sample wakes two threads: at 10 ms, sampling alone took
 * as much processor time as an idle main process may take.
 */
const SAMPLING_INTERVAL_MS = 25

export interface CpuProfiler {
  start(): void
  /** The samples since the start or the last call. Sampling continues. */
  take(): Profiler.Profile | undefined
  stop(): void
}

/**
 * The runtime's sampling profiler for this thread; null on a runtime that was built without one. Each cold start walks
 * the whole heap, which blocks the thread. So the next profile starts before the last one ends, which only the
 * console's profiles allow.
 */
export async function openProfiler(): Promise<CpuProfiler | null> {
  const inspector = await import('node:inspector').catch(() => null)
  if (!inspector) return null
  const profiles = inspector.console as Pick<Console, 'profile' | 'profileEnd'>
  const session = new inspector.Session()
  session.connect()
  session.post('Profiler.enable')
  session.post('Profiler.setSamplingInterval', { interval: SAMPLING_INTERVAL_MS * 1000 })

  let count = 0
  const start = () => profiles.profile(`stalls-${++count}`)

  function end(number: number) {
    let profile: Profiler.Profile | undefined
    // On the same thread, this event arrives before the call returns.
    session.once('Profiler.consoleProfileFinished', ({ params }) => {
      profile = params.profile
    })
    profiles.profileEnd(`stalls-${number}`)
    return profile
  }

  return {
    start,
    take() {
      start()
      return end(count - 1)
    },
    stop: () => void end(count),
  }
}
