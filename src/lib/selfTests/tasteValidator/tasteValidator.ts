import type { Driver } from '../frame/driver'
import { inspect } from '../frame/inspect'
import { showChatList } from '../frame/loading'
import { captureWindow, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import type { BlankPage, Composition } from './composition'
import steps from './tasteValidator.page.js?raw'
import { tasteVerdict } from './verdict'

/** Scores the layout of the project brain, the team and the tasks. */
export const runTasteValidatorSmoke: Driver = async run => {
  await showChatList(run)
  await sizeWindow(run, 1280, 820)
  const theme = run.env.TARQUEN_TASTE_VALIDATOR_THEME ?? ''
  const seen = await inspect<Composition | BlankPage>(run, [steps], 'lookAround', theme)

  const { receiptPath, screenshotPath } = runFiles(run)
  const screenshot = await captureWindow(run, screenshotPath)
  const { verdict, evidence } = tasteVerdict(seen, screenshot)
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    ...verdict,
    screenshot,
    receiptPath,
    elapsedMs: Date.now() - run.startedAt,
    ...evidence,
  })
}
