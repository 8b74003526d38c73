import { tally } from '../frame/check'
import type { Driver } from '../frame/driver'
import { failedScriptCheck, inspect, screenshotCheck, textsInKnob } from '../frame/inspect'
import { captureWindow, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import { capabilityLanes, type ReviewLanes, reviewLaneChecks } from './reviewLanes'
import steps from './taskReview.page.js?raw'

/** Tests that the review shows its lanes, each with a name and whether an agent may work on it. */
export const runTaskReviewCapabilitySmoke: Driver = async run => {
  const expectedLaneIds = textsInKnob(run.env.TARQUEN_TASK_REVIEW_CAPABILITY_EXPECTED_LANES)
  await sizeWindow(run, 1440, 900)
  const { facts, failure } = await inspect<ReviewLanes>(run, [steps], 'readReviewLanes')

  const { receiptPath, screenshotPath } = runFiles(run)
  const screenshot = await captureWindow(run, screenshotPath)
  const ofPage = failure ? [failedScriptCheck(failure)] : reviewLaneChecks(facts, expectedLaneIds)
  const checks = [...ofPage, screenshotCheck(screenshot)]
  const { ok, failed, criticalFailed } = tally(checks)
  const lanes = facts?.lanes ?? []
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    ok,
    expectedLaneIds,
    lanes,
    capabilityLaneCount: capabilityLanes(lanes).length,
    checks,
    failed,
    criticalFailed,
    screenshot,
    receiptPath,
    elapsedMs: Date.now() - run.startedAt,
    ...(failure ? { error: failure.message } : { bodyExcerpt: facts.bodyExcerpt, rects: facts.rects }),
  })
}
