import type { Driver } from '../frame/driver'
import { inspect } from '../frame/inspect'
import { showChatList } from '../frame/loading'
import { captureWindow, isNonBlank, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import busyScan from './busyScan.page.js?raw'
import steps from './sectionLoading.page.js?raw'

/** Tests that each main section of the window is ready in time, without remaining loading signs. */
export const runSectionLoadingSmoke: Driver = async run => {
  await showChatList(run)
  await sizeWindow(run, 1280, 820)
  const { facts, failure } = await inspect<{ ok: boolean }>(run, [busyScan, steps], 'openSections', {
    maxSectionMs: run.numberKnob('MAX_SECTION_MS', 2500),
    hidden: run.knob('HIDDEN').split(','),
  })
  const page = failure ? { ok: false, error: failure.stack, sections: [], failed: ['execute-js'] } : facts

  const { receiptPath, screenshotPath } = runFiles(run)
  const screenshot = await captureWindow(run, screenshotPath)
  const webContentsLoading = run.window.webContents.isLoading()
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    elapsedMs: Date.now() - run.startedAt,
    receiptPath,
    ...page,
    ok: page.ok && !webContentsLoading && isNonBlank(screenshot),
    webContentsLoading,
    screenshot,
  })
}
