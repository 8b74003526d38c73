/** What the card shows, and the only setup, which its button starts or cancels. */
import type { HomePlayerStatus } from '../../../types'
import { singleFlight } from '../../base/async/singleFlight'
import type { Installation } from '../helper/launchPlans'
import { HOME_PLAYER_SIZE_BYTES, HOME_RUNTIME_SIZE_BYTES, homeModelLabel } from '../identity'
import type { Readiness } from './readiness'
import { cancelledFailure, SetupFailure, setupFailureOf } from './runStep'
import type { Progress, SetupJob } from './setupJob'
import { takeSetupLock } from './setupLock'

const REFRESH = { state: 'ready', refresh: true, total: HOME_RUNTIME_SIZE_BYTES } as const

export interface SetupNeeds {
  installation: Installation
  isSupported: boolean
  readiness: Readiness
  runJob: (job: SetupJob) => Promise<void>
  stopWarm: () => unknown
  onStatus: (status: HomePlayerStatus) => void
}

/** Lasts from the tap until everything that it started has ended. */
interface Attempt {
  cancel: AbortController
  /** The status right after the job started. */
  begun: Promise<HomePlayerStatus>
  ended: Promise<void>
}

export function createSetup({
  installation,
  isSupported,
  readiness,
  runJob,
  stopWarm,
  onStatus,
}: SetupNeeds) {
  const { model, runtimeDir } = installation
  let attempt: Attempt | undefined
  let running: (SetupJob & { progress: Progress }) | undefined
  /** From the last setup or probe. A cancel counts too. */
  let failure: SetupFailure | undefined

  function runningState(): HomePlayerStatus | undefined {
    if (!running) return undefined
    const { step, steps, ...progress } = running.progress
    return {
      state: 'downloading',
      ...progress,
      ...(progress.stage === 'runtime' && { step, steps }),
      ...(running.signal.aborted && { cancelling: true }),
      ...(running.isRefresh && { ...REFRESH, refreshing: true }),
    }
  }

  const outcome = () =>
    failure &&
    (failure.reason === 'cancelled' ? { cancelled: true } : { failed: true, reason: failure.reason })

  async function restingState(): Promise<HomePlayerStatus> {
    // Otherwise, every status request would load the weights again.
    if (failure && !(await readiness.proven()))
      return { state: 'unsigned', total: HOME_PLAYER_SIZE_BYTES, ...outcome() }
    const needs = await readiness.needs()
    if (needs.failure && !running) failure = needs.failure
    if (needs.runtime || needs.model) {
      const total =
        Number(needs.model) * HOME_PLAYER_SIZE_BYTES + Number(needs.runtime) * HOME_RUNTIME_SIZE_BYTES
      return { state: 'unsigned', total, ...outcome() }
    }
    if (needs.refresh) return { ...REFRESH, ...outcome() }
    failure = undefined
    return { state: 'ready' }
  }

  /** Never starts a setup, and never fails. */
  async function status(): Promise<HomePlayerStatus> {
    const state: HomePlayerStatus = isSupported
      ? (runningState() ?? (await restingState()))
      : { state: 'unsupported' }
    // A job may have started meanwhile.
    return { ...(runningState() ?? state), model, modelLabel: homeModelLabel(model) }
  }

  async function report(): Promise<HomePlayerStatus> {
    const now = await status()
    onStatus(now)
    return now
  }

  /** Installs whatever is missing. */
  async function setUp(signal: AbortSignal, onBegun: () => void): Promise<void> {
    // After a failure, starting again also checks again.
    if (failure) readiness.forget()
    failure = undefined
    const { state, refresh: isRefresh = false } = await status()
    if (!runtimeDir || (state !== 'unsigned' && !isRefresh)) return
    signal.throwIfAborted()
    const needsRuntime = isRefresh || (await readiness.needs()).runtime

    const release = await takeSetupLock(runtimeDir)
    if (!release) throw new SetupFailure('busy', 'Olni is already being set up by another Nuvro window')
    try {
      signal.throwIfAborted()
      const progress: Progress = {
        stage: needsRuntime ? 'runtime' : 'model',
        step: 0,
        steps: 0,
        done: 0,
        total: 0,
      }
      const advance = (change: Partial<Progress>) => {
        Object.assign(progress, change)
        void report()
      }
      if (!isRefresh) {
        readiness.forget()
        stopWarm()
      }
      failure = undefined
      running = { needsRuntime, isRefresh, signal, progress, advance }
      onBegun()
      await runJob(running)
    } finally {
      await release()
    }
  }

  function begin(): Attempt {
    const cancel = new AbortController()
    let ended!: Promise<void>
    const begun = new Promise<HomePlayerStatus>(resolve => {
      ended = setUp(cancel.signal, () => resolve(report()))
        .catch(thrown => {
          failure = setupFailureOf(thrown)
        })
        .then(() => {
          attempt = running = undefined
          resolve(report())
        })
    })
    return { cancel, begun, ended }
  }

  return {
    status,

    /** Starts the setup, or joins the running one. It continues after this returns. */
    async sign(): Promise<HomePlayerStatus> {
      while (attempt?.cancel.signal.aborted) await attempt.ended
      attempt ??= begin()
      return attempt.begun
    },

    /** Returns once everything has stopped. What worked before still works. */
    cancel: singleFlight(async (): Promise<HomePlayerStatus> => {
      attempt?.cancel.abort(cancelledFailure())
      if (running) void report()
      else if (attempt) readiness.stopProbe()
      await attempt?.ended
      return status()
    }),

    /** Called after a failed turn, when earlier results can't be trusted. */
    async recheck(): Promise<HomePlayerStatus> {
      readiness.forgetProbe()
      const now = await report()
      if (now.state !== 'ready') stopWarm()
      return now
    },

    /** Only for the local log. */
    lastFailure: (): string => (failure?.reason === 'cancelled' ? '' : (failure?.message ?? '')),
  }
}
