/** Asks the backend for browser steps, runs them one at a time, and posts the results. */
import type { MacBrowserJobsState } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { codeOf } from '../../base/errors'
import { numberOf, recordOf } from '../../base/json/fields'
import { createJobRunner, type JobRunnerNeeds } from './jobRunner'
import { type Call, createJobsBackend, type JobsBackendNeeds } from './jobsBackend'
import type { StepResult } from './stepGate'

const MIN_POLL_GAP_MS = 1000
const MAX_POLL_GAP_MS = 15_000
const INSTANT_POLL_MS = 1000
const BACKOFF_MIN_MS = 1000
const BACKOFF_MAX_MS = 60_000
const SIGNED_OUT_WAIT_MS = 30_000
const RESULT_ATTEMPTS = 3
const RESULT_RETRY_MS = 500

export interface DesktopBrowserJobsNeeds extends JobsBackendNeeds, JobRunnerNeeds {
  onState(state: MacBrowserJobsState): void
}

export type DesktopBrowserJobs = ReturnType<typeof createDesktopBrowserJobs>

export function createDesktopBrowserJobs(needs: DesktopBrowserJobsNeeds) {
  const { log, onState } = needs
  const tell = () => onState(status())
  const backend = createJobsBackend(needs)
  const runner = createJobRunner(needs, tell)
  const inTurn = createKeyedQueue()
  /** Controls the only polling loop that may go on; earlier ones are aborted. */
  let polling: AbortController | undefined
  let unavailable = false
  let newestPresence = 0

  const status = (): MacBrowserJobsState => ({ running: !!polling, unavailable, job: runner.job() })

  async function poll(signal: AbortSignal): Promise<void> {
    let failures = 0
    let instantEmpties = 0
    while (!signal.aborted) {
      const startedAt = Date.now()
      let call: Call | undefined
      try {
        call = await backend.next(signal)
      } catch (error) {
        if (signal.aborted) return
        const code = codeOf(error)
        if (code === 'not_on_pilot') return markUnavailable()
        failures++
        const waitMs = ['signed_out', 'insecure_backend'].includes(code)
          ? SIGNED_OUT_WAIT_MS
          : backoff(failures)
        log('poll_failed', { status: numberOf(recordOf(error).status) ?? 0, code, failures, waitMs })
        await wait(waitMs, signal)
        continue
      }
      failures = 0
      instantEmpties = !call && Date.now() - startedAt < INSTANT_POLL_MS ? instantEmpties + 1 : 0
      if (call && !signal.aborted)
        await handleCall(call, signal).catch(() => log('call_failed', { name: call.name }))
      const gap = doubled(MIN_POLL_GAP_MS, instantEmpties, MAX_POLL_GAP_MS)
      // At most `gap`, as the clock may have been set back.
      await wait(Math.min(gap, startedAt + gap - Date.now()), signal)
    }
  }

  async function handleCall(call: Call, signal: AbortSignal): Promise<void> {
    const startedAt = Date.now()
    const result = await runner.run(call, backend.serverNow())
    const { ok, blocked = '' } = result
    log('call_done', { name: call.name, ok, blocked, durationMs: Date.now() - startedAt })
    await postResult(call, result, signal)
  }

  async function postResult(call: Call, result: StepResult, signal: AbortSignal): Promise<void> {
    for (let attempt = 1; attempt <= RESULT_ATTEMPTS; attempt++) {
      // Any other refusal means that the call has expired, or was never ours.
      const isWorthRepeating = await backend.result(call, result).then(
        ({ status }) => status === 429 || status >= 500,
        error => codeOf(error) !== 'signed_out',
      )
      if (!isWorthRepeating) return
      if (attempt < RESULT_ATTEMPTS) await wait(attempt * RESULT_RETRY_MS, signal)
    }
    log('result_post_failed')
  }

  /** An outdated change is never sent: a late "off" must not follow an "on". */
  function presence(enabled: boolean): Promise<void> {
    const own = ++newestPresence
    return inTurn('presence', async () => {
      if (own === newestPresence && (await backend.presence(enabled)).status === 403) markUnavailable()
    }).catch(error => log('presence_failed', { enabled, code: codeOf(error) }))
  }

  function halt(): void {
    polling?.abort()
    polling = undefined
    runner.stopJob()
    tell()
  }

  function markUnavailable(): void {
    if (!unavailable) log('not_on_pilot')
    unavailable = true
    halt()
  }

  return {
    status,
    stopJob: runner.stopJob,

    /** A refused account is tried again only with `recheck`. */
    start({ recheck = false } = {}): void {
      if ((unavailable || polling) && !recheck) return
      unavailable = false
      void presence(true)
      if (polling) return
      polling = new AbortController()
      void poll(polling.signal)
      tell()
    },

    /** Settles when the backend has been told. */
    async stop(): Promise<void> {
      if (!polling) return
      halt()
      await presence(false)
    },
  }
}

const doubled = (first: number, times: number, most: number): number =>
  Math.min(most, first * 2 ** Math.max(0, times - 1))

/** Randomized, so that many computers don't return at the same moment. */
const backoff = (failures: number): number =>
  Math.round((doubled(BACKOFF_MIN_MS, failures, BACKOFF_MAX_MS) * (1 + Math.random())) / 2)

/** Resolves early when the signal aborts. */
function wait(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    if (ms <= 0 || signal.aborted) return resolve()
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal.addEventListener('abort', end)
  })
}
