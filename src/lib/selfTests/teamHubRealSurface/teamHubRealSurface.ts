import { resolve } from 'node:path'
import type { Driver } from '../frame/driver'
import { inspect, verdictOf } from '../frame/inspect'
import { untilLoaded } from '../frame/loading'
import { captureWindow, isNonBlank, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import teamHub from '../frame/teamHub.page.js?raw'
import survey from './survey.page.js?raw'
import steps from './teamHubRealSurface.page.js?raw'

/** Tests that a prepared project's hub opens, lists its members and is drawn. Everything else is only reported. */
export const runTeamHubRealSurfaceSmoke: Driver = async run => {
  const { knob, window } = run
  const projectPath = resolve(knob('PROJECT_PATH', run.env.TARQUEN_CWD || run.appPath))
  const expected = {
    member: knob('EXPECT_MEMBER').trim(),
    receipt: knob('EXPECT_RECEIPT').trim(),
    text: knob('EXPECT_TEXT').trim(),
  }
  await untilLoaded(window.webContents)
  // If the window stays too small, the screenshot's size shows it.
  await sizeWindow(run, 1280, 820).catch(() => {})
  const page = verdictOf(await inspect(run, [teamHub, survey, steps], 'visitHub', projectPath, expected))
  const webContentsLoading = window.webContents.isLoading()

  const { receiptPath, screenshotPath } = runFiles(run)
  const screenshot = await captureWindow(run, screenshotPath)
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    receiptPath,
    projectPath,
    ...page,
    ok: page.ok && !webContentsLoading && isNonBlank(screenshot),
    webContentsLoading,
    screenshot,
  })
}
