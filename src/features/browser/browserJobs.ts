/** Browser jobs are taken while the switch is on, somebody is signed in and the computer is awake. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import type { DesktopBrowserJobs } from '../../lib/browser/jobs/desktopBrowserJobs'
import type { JobSettings } from '../../lib/browser/jobs/jobSettings'
import type { BrowserJobWindow } from '../../lib/browser/jobs/jobWindow'
import { DEFAULT_ALLOWED_HOSTS } from '../../lib/browser/jobs/rules'
import type { JobBrowser } from '../../lib/browser/jobs/stepGate'
import { type IsTrustedSender, trustedOnly } from '../../lib/security/trustedSender'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { MacBrowserJobsSnapshot } from '../../types'

export interface BrowserJobsNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  jobs: DesktopBrowserJobs
  jobWindow: Pick<BrowserJobWindow, 'showSignIn' | 'isBusy'>
  browser: Pick<JobBrowser, 'call'>
  settings: JobSettings
  getAuth(): Promise<{ token: string }>
  power: { on(event: 'suspend' | 'resume', listener: () => void): unknown }
  logTelemetry: LogTelemetry
}

export type BrowserJobsFeature = ReturnType<typeof browserJobsFeature>

export function browserJobsFeature(needs: BrowserJobsNeeds) {
  const { bridge, jobs, jobWindow, browser, settings, getAuth, power, logTelemetry } = needs
  const trusted = trustedOnly(needs.isTrustedSender)
  const inTurn = createKeyedQueue()
  let isAsleep = false

  const isSignedIn = async (): Promise<boolean> => Boolean((await getAuth().catch(() => undefined))?.token)

  const syncMacBrowserJobs = ({ recheck = false } = {}): Promise<void> =>
    inTurn('sync', async () => {
      const isWanted = (await settings.isEnabled()) && (await isSignedIn()) && !isAsleep
      return isWanted ? jobs.start({ recheck }) : jobs.stop()
    })

  const macBrowserJobsSnapshot = async (): Promise<MacBrowserJobsSnapshot> => ({
    ok: true,
    enabled: await settings.isEnabled(),
    signedIn: await isSignedIn(),
    ...jobs.status(),
  })

  bridge.handle('macBrowserJobsGet', trusted(macBrowserJobsSnapshot))

  bridge.handle(
    'macBrowserJobsSet',
    trusted(async payload => {
      const enabled = payload.enabled === true
      await settings.setEnabled(enabled)
      logTelemetry('mac_browser_jobs_setting', { enabled })
      await syncMacBrowserJobs({ recheck: true })
      return macBrowserJobsSnapshot()
    }),
  )

  bridge.handle(
    'macBrowserJobsStop',
    trusted(() => {
      logTelemetry('mac_browser_job_stop_pressed', { via: 'app' })
      return { ok: true, stopped: jobs.stopJob() }
    }),
  )

  bridge.handle(
    'macBrowserJobsOpenSignIn',
    trusted(async () => {
      if (jobs.status().job)
        return refuse('Nuvro is browsing for a text right now. Try again when it is done.')
      jobWindow.showSignIn('Amazon')
      const answer = await browser.call('browser_open', { url: `https://${DEFAULT_ALLOWED_HOSTS[0]}/` })
      // Closing the window before its page has loaded is no failure.
      return answer.ok || !jobWindow.isBusy() ? { ok: true } : answer
    }),
  )

  power.on('suspend', () => {
    isAsleep = true
    void jobs.stop()
  })
  power.on('resume', () => {
    isAsleep = false
    void syncMacBrowserJobs()
  })
  void syncMacBrowserJobs()

  return {
    syncMacBrowserJobs,
    /** Waits for a running sync, which would start the jobs again. */
    stopMacBrowserJobs: (): Promise<void> => inTurn('sync', jobs.stop),
  }
}
