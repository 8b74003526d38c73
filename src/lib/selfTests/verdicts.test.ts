/**
 * Tests that the self-tests' checks can fail. That they pass is tested in the running application (test/app/selfTests).
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { runNuvro2DesktopUiContractSmoke } from './cloudEngineContract/cloudEngineContract'
import { FIXTURE_PATHS, missingEvidence } from './contextRouter/contextRouter'
import type { SelfTestRun } from './frame/driver'
import { measureCapturedImage } from './frame/screenshot'
import { leadsWith } from './localClaudeResume/localClaudeResume'
import { waitForVoiceSmokePostCheck } from './voice/postCheck'

test.each([
  ['light', 900, [240, 240, 240, 255], true],
  ['too narrow', 899, [240, 240, 240, 255], false],
  ['transparent', 900, [240, 240, 240, 0], false],
  ['nearly black', 900, [5, 5, 5, 255], false],
])('a picture that is %s', (_, width, pixel, nonBlank) => {
  const pixels = Buffer.alloc(width * 600 * 4, Buffer.from(pixel))
  expect(measureCapturedImage({ width, height: 600, pixels })).toMatchObject({ nonBlank, range: 0 })
})

test.each([
  ['go on', true],
  ['Rules\n\n---\n\ngo on\n\n<system-reminder>', true],
  ['go on, and more', false],
  ['Rules\n\ngo on', false],
])('whether %j is led by the person’s words', (argument, leads) => {
  expect(leadsWith(argument, 'go on')).toBe(leads)
})

test('a pack is told what it lacks and what it has too much of', () => {
  const message = `# Nuvro Context Router\nroute: fix\nincluded because: ${FIXTURE_PATHS} Password\nfix it`
  expect(missingEvidence(message, 'fix it', 50)).toEqual([
    'refresh-interrupted-turn-T1',
    'prompt<=50B',
    'no-secrets',
  ])
})

test('spoken work has landed only by what was written since the start', async () => {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'receipts/chat'), { recursive: true })
  function write(file: string, text: string, second: number) {
    writeFileSync(join(folder, file), text)
    utimesSync(join(folder, file), second, second)
  }
  const expected = { expectedReceiptPattern: 'SEEDS', expectedFile: 'proof.md', expectedFileText: 'counted' }
  const check = () =>
    waitForVoiceSmokePostCheck(
      { appPath: folder, dataFolder: folder },
      { ...expected, sinceMs: 100_000, timeoutMs: 0 },
    )

  write('receipts/old.json', '{"prompt":"seeds"}', 99)
  write('proof.md', 'Counted.', 99)
  write('telemetry.jsonl', '{"ts":101000,"kind":"turn_end","error":" No credits "}\n', 101)
  expect(await check()).toMatchObject({
    ok: false,
    error: 'voice smoke timed out waiting for receipt/file post-check; worker turn_end error: No credits',
    receipt: null,
    file: null,
  })

  write('receipts/chat/newest.json', '{"prompt":"seeds","status":"ok"}', 102)
  write('receipts/chat/torn.json', '{"prompt":"seeds', 101)
  write('proof.md', 'Counted.', 101)
  expect(await check()).toMatchObject({ ok: true, receipt: { status: 'ok' }, file: { excerpt: 'Counted.' } })
})

test('a misspelt case of the contract fails instead of passing with nothing', async () => {
  const env = { TARQUEN_NUVRO2_DESKTOP_UI_CONTRACT_CASE_IDS: 't_fast_inventroy' }
  expect(await runNuvro2DesktopUiContractSmoke({ env } as Partial<SelfTestRun> as SelfTestRun)).toEqual({
    ok: false,
    error: 'unknown case id: t_fast_inventroy',
  })
})
