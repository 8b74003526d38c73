import { within } from '../../base/async/within'
import type { Driver, Result, SelfTestRun } from '../frame/driver'
import { inspect } from '../frame/inspect'
import { untilLoaded } from '../frame/loading'
import { captureWindow, isNonBlank, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import calendar from './calendar.page.js?raw'
import inbox from './inbox.page.js?raw'
import steps from './lifeApps.page.js?raw'
import openApp from './openApp.page.js?raw'

const SETTLE_PATIENCE_MS = 10_000

/** Tests the inbox and the calendar, against a backend that the runner has prepared. */
export const runLifeAppsRealSurfaceSmoke: Driver = async run => {
  await untilLoaded(run.window.webContents)
  await sizeWindow(run, 1280, 820)
  const page = await tryLifeApps(run)

  const { receiptPath, screenshotPath } = runFiles(run)
  const screenshot = await captureWindow(run, screenshotPath)
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    receiptPath,
    ...page,
    screenshot,
    ok: page.ok && isNonBlank(screenshot),
  })
}

async function tryLifeApps(run: SelfTestRun): Promise<Result> {
  const patienceMs = run.timeoutMs + SETTLE_PATIENCE_MS
  const seen = await within(
    patienceMs,
    inspect<Result>(run, [openApp, inbox, calendar, steps], 'tryLifeApps'),
  )
  if (!seen) return { ok: false, error: `driver injection did not settle within ${patienceMs}ms` }
  return seen.failure ? { ok: false, error: seen.failure.stack } : seen.facts
}
