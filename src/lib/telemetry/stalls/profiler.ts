import type { Profiler } from 'node:inspector'

/**
 * The shortest freeze that is reported still gives ten samples. Each one wakes two threads, all day long: at 10 ms the
 * sampling alone took as much of the processor as an idle main process may take.
 */
const SAMPLING_INTERVAL_MS = 25

export interface CpuProfiler {
  start(): void
  /** What was sampled since the start or the last take. Sampling goes on. */
  take(): Profiler.Profile | undefined
  stop(): void
}

/**
 * The runtime's sampling profiler for this thread; null on a runtime that was built without one. Each start from rest
 * walks the whole heap, which is a stall of its own. So a profile begins before the one before it ends, and only the
 * console's profiles can overlap.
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
    // On its own thread, the session hears of it before the call returns.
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
