import type { Driver } from '../frame/driver'
import { pageCode } from '../frame/pageCode'
import { waitForVoiceSmokePostCheck } from './postCheck'
import steps from './voice.page.js?raw'

/** Tests that a conversation connects and, if requested, starts work that leaves a receipt or a changed file. */
export const runVoiceSmoke: Driver = async run => {
  const { knob, inPage } = run
  const call = pageCode(steps)
  // Otherwise the account's only conversation would outlast the process.
  run.beforeExit(() => inPage(call('hangUp')))
  const talked = await inPage(
    call('talk', {
      expectsTool: knob('EXPECT_TOOL') === '1',
      callPattern: knob('EXPECT_PATTERN'),
      textPattern: knob('EXPECT_THREAD_TEXT'),
    }),
  )
  const [expectedReceiptPattern, expectedFile] = [knob('EXPECT_RECEIPT_PATTERN'), knob('EXPECT_FILE')]
  if (!talked.ok || !(expectedReceiptPattern || expectedFile)) return talked
  const landed = await waitForVoiceSmokePostCheck(run, {
    expectedReceiptPattern,
    expectedFile,
    expectedFileText: knob('EXPECT_FILE_TEXT'),
    sinceMs: run.startedAt,
    timeoutMs: run.numberKnob('POST_CHECK_TIMEOUT_MS', 120_000),
  })
  return { ...talked, ...landed }
}
