/**
 * Takes one run from its job file to a commit on the remote main, or to a reason that the person can act on. The files
 * in the repository's own checkout never change.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LOCAL_APP_BOUNDARY, localAppPurpose } from '../../../apps/local/purpose'
import { messageOf } from '../../../base/errors'
import { listOf, recordOf, textOf } from '../../../base/json/fields'
import type { Machine } from '../../../base/machine'
import { isPidAlive } from '../../../base/process/processIdentity'
import { type Fleet, loadCertifiedVerifiers, loadFleet } from '../fleet'
import { type Job, type Progress, stopFileOf } from '../job'
import {
  captureNativeFlightRetryEvidence,
  findNativeRetryEvidence,
  type RetryEvidence,
} from '../retry/retryEvidence'
import type { Attempt } from './attempt'
import { acceptCandidate } from './candidate'
import { fly } from './flight'
import { LandingFailure, land } from './landing'
import { captureRemoteMain, prepareBaseline, resolveProblemVerifier } from './preparation'
import { pickEngines } from './toolCalls'

const MOST_RETRIES = 2

/** Pauses of a flight after which another attempt may succeed. */
const RETRY_MESSAGES = new Map([
  [
    'validation_rejected',
    'The independent reviewer requested changes. Sending the exact patch and review back to the builder, then repeating verification and review.',
  ],
  [
    'master_changed',
    'Main advanced during the fix. Reusing the committed patch and rerunning build, verification and review on fresh main.',
  ],
])

export interface Collaborators {
  machine: Machine
  /** The built `scripts/native-codex-external`. */
  adapterPath: string
  report: (progress: Progress) => void
  isOwnerAlive?: () => boolean
  /** Replaces the fleet in the job's `cliRoot`. */
  fleet?: Fleet
}

interface Landed {
  taskId: string
  commit: string
}

export type JobOutcome =
  ({ ok: true; stage: 'merged' } & Landed) | { ok: false; stage: 'stopped' | 'blocked'; error: string }

/** Never throws. Its last report is a final stage. */
export async function runNativeProblemJob(job: Job, collaborators: Collaborators): Promise<JobOutcome> {
  const { machine, adapterPath, report } = collaborators
  const { isOwnerAlive = () => isPidAlive(job.ownerPid) && process.ppid === job.ownerPid } = collaborators
  const isStopped = () => existsSync(stopFileOf(job.jobFile))

  function checkStop(): void {
    if (!isOwnerAlive()) throw new Error('Nuvro closed before the fix could be safely landed.')
    if (isStopped()) throw new Error('Stopped before landing. Retained work needs review before retrying.')
  }

  async function runAttempt(retries: number, handedOver?: RetryEvidence): Promise<Landed> {
    checkStop()
    if (job.kind === 'app' && !localAppPurpose(job.problem)) throw new Error(LOCAL_APP_BOUNDARY)
    const fleet = collaborators.fleet ?? (await loadFleet(job.cliRoot))
    const certified = await loadCertifiedVerifiers(job.cliRoot)
    const main = captureRemoteMain(job.projectPath)
    const verifier = await resolveProblemVerifier(job)
    const folder =
      job.target === 'desktop' ? mkdtempSync(join(tmpdir(), 'nuvro-problem-baseline-')) : undefined
    try {
      const baseline = folder && (await prepareBaseline(folder, job.projectPath, main.base, fleet))
      const parsed = certified.parseVerifyCommand(verifier.command)
      if (!parsed.ok || parsed.cwd)
        throw new Error('The configured verifier must be a supported repository-relative test command.')
      return await buildAndLand(
        { job, fleet, main, verifier, baseline, report, checkStop },
        retries,
        handedOver,
      )
    } finally {
      if (folder) removeBaseline(folder)
    }
  }

  async function buildAndLand(
    attempt: Attempt,
    retries: number,
    handedOver?: RetryEvidence,
  ): Promise<Landed> {
    const sandbox = { fleet: attempt.fleet, machine }
    const engines = pickEngines(job)
    const evidence = handedOver ?? findNativeRetryEvidence(job, sandbox)
    const { taskId, result } = await fly(attempt, { ...engines, evidence, adapterPath, machine })
    checkStop()

    const [paused, ready] = [listOf(result.paused), listOf(result.ready)]
    if (paused.length === 0 && ready.length === 1) {
      const candidate = acceptCandidate(attempt, engines, recordOf(ready[0]))
      await land(attempt, candidate)
      return { taskId, commit: candidate.commit }
    }
    const { stage, detail } = recordOf(paused[0])
    const message = retries < MOST_RETRIES && RETRY_MESSAGES.get(textOf(stage))
    const next = message && captureNativeFlightRetryEvidence(job, result, sandbox, taskId)
    if (!next)
      throw new Error(
        textOf(detail) || 'The build or independent review did not produce a verified candidate.',
      )
    checkStop()
    report({ stage: 'building', message })
    return runAttempt(retries + 1, { ...next, feedback: next.feedback || evidence?.feedback })
  }

  try {
    const { taskId, commit } = await runAttempt(0)
    const message = 'The independently reviewed fix is on main. Its regression and repository checks passed.'
    report({ stage: 'merged', commit, message })
    return { ok: true, stage: 'merged', taskId, commit }
  } catch (failure) {
    const stage = isStopped() && !(failure instanceof LandingFailure) ? 'stopped' : 'blocked'
    const error = messageOf(failure)
    report({ stage, message: error })
    return { ok: false, stage, error }
  }
}

function removeBaseline(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // If the folder can't be removed, a landed fix must not look blocked.
  }
}
