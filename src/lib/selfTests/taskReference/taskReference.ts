import { join } from 'node:path'
import { criticalCheck, tally } from '../frame/check'
import type { Driver, Result, SelfTestRun } from '../frame/driver'
import { failedScriptCheck, inspect, textsInKnob } from '../frame/inspect'
import { captureWindow, isNonBlank, runFiles, sizeWindow, writeReceipt } from '../frame/screenshot'
import steps from './taskReference.page.js?raw'
import { type Mode, type Stop, type TaskScreen, taskScreenChecks } from './taskScreen'

const TABS = { plan: 'Plan', review: 'Review' }
const SKIPPED = 'Skipped after plan inspection failed'
const EXCERPT_LENGTH = 2400

/** Tests that the plan and the review show tasks by their short references, and that neither tab is empty. */
export const runTaskRefPopulatedSmoke: Driver = async run => {
  const expectedRefs = textsInKnob(run.knob('EXPECTED_REFS'))
  await sizeWindow(run, 1440, 900)
  const { folder, stamp, receiptPath } = runFiles(run)
  async function pass(mode: Mode) {
    const result = await inspectTab(run, mode, expectedRefs)
    const screenshot = await captureWindow(run, join(folder, `task-ref-populated-${mode}-${stamp}.png`))
    return { ok: result.ok && isNonBlank(screenshot), result, screenshot }
  }

  const plan = await pass('plan')
  const review = plan.result.ok ? await pass('review') : skippedReview(plan.result)
  return writeReceipt(run, receiptPath, {
    kind: run.label,
    createdAt: new Date().toISOString(),
    ok: plan.ok && review.ok,
    expectedRefs,
    plan: plan.result,
    review: review.result,
    screenshots: { plan: plan.screenshot, review: review.screenshot },
    receiptPath,
  })
}

async function inspectTab(run: SelfTestRun, mode: Mode, expectedRefs: string[]): Promise<Result> {
  const { facts, failure } = await inspect<TaskScreen | Stop>(
    run,
    [steps],
    'readTab',
    TABS[mode],
    expectedRefs,
  )
  if (failure) {
    const checks = [failedScriptCheck(failure)]
    return { ...tally(checks), mode, error: failure.message, checks }
  }
  const bodyExcerpt = facts.text.slice(0, EXCERPT_LENGTH)
  if ('error' in facts) return { ok: false, mode, error: facts.error, bodyExcerpt }
  const checks = taskScreenChecks(mode, facts, expectedRefs)
  const { refs, surface, viewport } = facts
  return { ...tally(checks), mode, checks, refs, bodyExcerpt, rects: { surface, viewport } }
}

function skippedReview(plan: Result) {
  const checks = [criticalCheck('plan-precondition', false, plan.failed ?? (plan.error || 'plan failed'))]
  return {
    ok: false,
    result: { ...tally(checks), mode: 'review', error: SKIPPED, checks },
    screenshot: { ok: false, skipped: true, error: SKIPPED, path: null },
  }
}
