/** Browser steps that the backend hands to this computer. They share the agents' sign-ins, but never a page. */
import { join } from 'node:path'
import { app, BrowserWindow, powerMonitor } from '../../../shell'
import { type BrowserJobsFeature, browserJobsFeature } from '../../features/browser/browserJobs'
import { createAgentBrowser } from '../../lib/browser/agent/agentBrowser'
import { createDesktopBrowserJobs } from '../../lib/browser/jobs/desktopBrowserJobs'
import { createJobSettings } from '../../lib/browser/jobs/jobSettings'
import { type BrowserJobWindow, createBrowserJobWindow } from '../../lib/browser/jobs/jobWindow'
import { checkUrl } from '../../lib/browser/jobs/rules'
import type { Areas } from '..'
import { stripWindowShell } from './stripWindowShell'

export type BrowserJobsArea = BrowserJobsFeature & Pick<BrowserJobWindow, 'ownsWebContents'>

export function assembleBrowserJobs({
  account,
  application,
  launch,
  security,
  windows,
}: Areas): BrowserJobsArea {
  const { bridge, isTrustedSender } = security
  const { dataFolder, env, files } = launch
  const { logTelemetry } = launch.telemetry
  const settings = createJobSettings({
    file: join(dataFolder, 'mac-browser-jobs.json'),
    queueFileOperation: files.queueFileOperation,
    whoIsIn: account.whoIsIn,
  })

  async function getAuth() {
    const { backendUrl, authToken = '' } = await account.getConfigPayloadAsync({ includeCli: false })
    return { baseUrl: env.TARQUEN_MAC_BROWSER_BACKEND_URL || backendUrl, token: authToken }
  }

  const jobWindow = createBrowserJobWindow({
    shell: stripWindowShell(launch),
    focusedWindow: BrowserWindow.getFocusedWindow,
    onStop(via) {
      logTelemetry('mac_browser_job_stop_pressed', { via })
      jobs.stopJob()
    },
  })
  const browser = createAgentBrowser({
    createHost: jobWindow.getHost,
    allowNavigation: url => checkUrl(url).ok,
    logTelemetry,
  })
  const jobs = createDesktopBrowserJobs({
    fetch,
    getAuth,
    getDesktopId: settings.desktopId,
    version: app.getVersion(),
    browser,
    ui: { show: jobWindow.showJob, hide: jobWindow.close, isBusy: jobWindow.isBusy },
    log: (kind, fields) => logTelemetry(`mac_browser_job_${kind}`, fields),
    onState: state => bridge.push(windows.pages(), 'onMacBrowserJobsState', state),
  })
  application.runningWork.enter('browserJobs', { end: jobs.stop })
  application.runningWork.enter('browserJobWindow', { end: jobWindow.close })

  const { syncMacBrowserJobs, stopMacBrowserJobs } = browserJobsFeature({
    bridge,
    isTrustedSender,
    jobs,
    jobWindow,
    browser,
    settings,
    getAuth,
    power: powerMonitor,
    logTelemetry,
  })
  return { syncMacBrowserJobs, stopMacBrowserJobs, ownsWebContents: jobWindow.ownsWebContents }
}
