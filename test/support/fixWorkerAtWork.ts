/** The worker of a fix run inside the test's own process, with the real adapter. */
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { Fields } from '../../src/lib/base/json/fields'
import { type Fleet, loadFleet } from '../../src/lib/pains/fixRuns/fleet'
import type { Job, Progress } from '../../src/lib/pains/fixRuns/job'
import { runNativeProblemJob } from '../../src/lib/pains/fixRuns/worker/runNativeProblemJob'
import { fakeCliRoot, fixRunsAtWork } from './fixRunsAtWork'
import { buildScript } from './sampleScript/build'

export interface Meddling {
  /** At each progress line. */
  at?: (progress: Progress) => unknown
  /** In the builder's checkout, before each verification by the fleet. */
  built?: (checkout: string) => unknown
  /** With the flight's result, before the worker reads it. */
  flown?: (result: Fields) => unknown
}

export async function fixWorkerAtWork() {
  const fixRuns = fixRunsAtWork()
  for (const [name, value] of Object.entries(fixRuns.env)) vi.stubEnv(name, value)
  onTestFinished(() => void vi.unstubAllEnvs())
  const adapterPath = await buildScript(join(fixRuns.home, 'built'), 'scripts/native-codex-external.ts')
  const fleet = await loadFleet(fakeCliRoot)

  async function work(job: Job, { at, built, flown }: Meddling = {}) {
    const reports: Progress[] = []
    const runDispatchFlight: Fleet['runDispatchFlight'] = async options => {
      const verify = options.verifier as (command: string, checkout: string) => unknown
      const result = await fleet.runDispatchFlight({
        ...options,
        verifier(command: string, checkout: string) {
          built?.(checkout)
          return verify(command, checkout)
        },
      })
      flown?.(result)
      return result
    }
    const outcome = await runNativeProblemJob(job, {
      machine: fixRuns.machine,
      adapterPath,
      fleet: { ...fleet, runDispatchFlight },
      isOwnerAlive: () => true,
      report(progress) {
        reports.push(progress)
        at?.(progress)
      },
    })
    return { outcome, reports }
  }

  function moveMain(): void {
    fixRuns.colleague.commit({ 'NEWS.md': String(Math.random()) })
    fixRuns.colleague.run('push', 'origin', 'main')
  }

  return { ...fixRuns, fleet, work, moveMain }
}
