/** The work of one setup: the runtime, then the model, then the load check. */
import type { HomePlayerStatus } from '../../../types'
import { finiteNumber } from '../../base/json/fields'
import { downloadPlan, type Installation } from '../helper/launchPlans'
import type { Readiness } from './readiness'
import type { RunStep, SetupLimits } from './runStep'

export type Progress = Required<Pick<HomePlayerStatus, 'stage' | 'step' | 'steps' | 'done' | 'total'>>

export interface SetupJob {
  needsRuntime: boolean
  /** Until it is done, the player answers from its old runtime, and the model stays. */
  isRefresh: boolean
  signal: AbortSignal
  advance(change: Partial<Progress>): void
}

export interface SetupJobNeeds {
  installation: Installation
  limits: SetupLimits
  runStep: RunStep
  readiness: Pick<Readiness, 'loadCheck' | 'keepProof'>
  buildRuntime: (job: SetupJob) => Promise<void>
}

export function createSetupJob({ installation, limits, runStep, readiness, buildRuntime }: SetupJobNeeds) {
  /** Resumes an interrupted download, and only verifies a complete one. */
  function download({ signal, advance }: SetupJob): Promise<void> {
    let done = 0
    let total = 0
    advance({ stage: 'model' })
    return runStep(downloadPlan(installation), {
      signal,
      stallMs: limits.downloadStallMs,
      onEvent(event) {
        if (event.type === 'verifying') advance({ stage: 'verifying' })
        if (event.type !== 'progress') return
        done = Math.max(done, finiteNumber(event.done) ?? 0)
        total = finiteNumber(event.total) || total
        advance({ done, total })
      },
    })
  }

  return async function runJob(job: SetupJob): Promise<void> {
    if (job.needsRuntime) await buildRuntime(job)
    if (!job.isRefresh) {
      await download(job)
      job.advance({ stage: 'checking' })
      await readiness.loadCheck(job.signal)
    }
    await readiness.keepProof()
  }
}
