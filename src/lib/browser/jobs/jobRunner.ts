/** The only job on this computer: when it begins and ends, and what happens to each of its calls. */
import type { MacBrowserJobsState } from '../../../types'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { trimmedTextOf } from '../../base/json/fields'
import { normalizeUrl } from '../address'
import type { Call } from './jobsBackend'
import { checkUrl, DEFAULT_ALLOWED_HOSTS } from './rules'
import { BROWSER_ACTIONS, type JobBrowser, REFUSED, runAction, type StepResult } from './stepGate'

const JOB_IDLE_MS = 90_000
const STOPPED_JOBS_KEPT = 50

export interface JobRunnerNeeds {
  browser: JobBrowser
  ui: {
    show(host: string): void
    hide(): void
    /** The person is signing in in the job window. */
    isBusy(): boolean
  }
  log(kind: string, fields?: Record<string, unknown>): void
}

export function createJobRunner({ browser, ui, log }: JobRunnerNeeds, onChange: () => void) {
  let job: MacBrowserJobsState['job'] = null
  let idleTimer: NodeJS.Timeout | undefined
  let answerEarly: ((result: StepResult) => void) | undefined
  let stoppedJobs: string[] = []

  async function decide({ jobId, name, args, expiresAt }: Call, serverNow: number): Promise<StepResult> {
    const isCurrent = job?.id === jobId
    if (name === 'job_end') {
      if (isCurrent) end()
      return { ok: true }
    }
    if (expiresAt !== null && serverNow > expiresAt)
      return refuse('This step expired before the Mac could run it.')
    if (stoppedJobs.includes(jobId)) return REFUSED.stopped
    if (name !== 'job_start' && !BROWSER_ACTIONS.has(name))
      return refuse(`Unknown browser action: ${name || '(none)'}`)
    if (!isCurrent && ui.isBusy()) return REFUSED.busy

    if (name === 'job_start') {
      const site = checkUrl(`https://${trimmedTextOf(args.host)}/`)
      if (!site.ok) return REFUSED.host
      begin(jobId, site.host)
      return { ok: true }
    }
    if (isCurrent) restartIdleTimer()
    else {
      // This computer has missed the job's start. It still opens the window, as no job may browse unseen.
      const site = checkUrl((name === 'browser_open' && normalizeUrl(args.url)) || '')
      begin(jobId, site.ok ? site.host : DEFAULT_ALLOWED_HOSTS[0])
    }
    return new Promise((resolve, reject) => {
      answerEarly = resolve
      runAction(browser, name, args).then(resolve, reject)
    })
  }

  function begin(id: string, host: string): void {
    if (job?.id !== id) end()
    job = { id, host: host.replace(/^www\./, '') }
    restartIdleTimer()
    ui.show(job.host)
    onChange()
  }

  function restartIdleTimer(): void {
    clearTimeout(idleTimer)
    idleTimer = setTimeout(() => {
      log('job_idle_end')
      end()
    }, JOB_IDLE_MS)
  }

  function end(): void {
    clearTimeout(idleTimer)
    if (!job) return
    job = null
    ui.hide()
    onChange()
  }

  return {
    job: () => job,

    /** Every call gets an answer, so that the backend learns why a step didn't run. */
    run: (call: Call, serverNow: number): Promise<StepResult> =>
      decide(call, serverNow).catch(error => refuse(messageOf(error, 'The browser step failed.'))),

    /** False without a job. Later calls of a stopped job are refused. */
    stopJob(): boolean {
      if (!job) return false
      stoppedJobs = [...stoppedJobs, job.id].slice(-STOPPED_JOBS_KEPT)
      answerEarly?.(REFUSED.stopped)
      log('job_stopped')
      end()
      return true
    },
  }
}
