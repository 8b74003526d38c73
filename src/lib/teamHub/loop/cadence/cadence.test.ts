import { existsSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../../test/support/cloudFolders/trees'
import { teamLoopAtWork } from '../../../../../test/support/teamLoopAtWork'
import { CADENCE, runCadence } from './cadence'

const CONTROL = 'team-hub-loop-control.json'

test.each([
  ['--ticks 1.5 --interval-minutes 0', {}, 0, { ok: true, ticks: 2 }],
  ['--once --infinity', {}, 0, { ticks: 1, infinite: false }],
  ['--ticks 2', { [CONTROL]: { paused: true } }, 0, { paused: true, ticks: 0 }],
  ['--ignore-pause', { [CONTROL]: { paused: true } }, 0, { ticks: 1 }],
  ['--ignore-pause', { [CONTROL]: '{"paus' }, 1, { error: expect.stringContaining(CONTROL) }],
  ['--ticks 2', { 'tasks.projection.json': '{' }, 1, { ok: false, ticks: 1 }],
  [
    '--ticks 2 --interval-minutes 0 --keep-going',
    { 'tasks.projection.json': '{' },
    1,
    { ok: false, ticks: 2 },
  ],
  ['--execute', {}, 1, { error: expect.stringContaining('--execute requires') }],
  [
    '--execute --confirm-autonomy-policy --maintain-company-shape-proof',
    {},
    0,
    { mode: 'execute', ticks: 1 },
  ],
])('a cadence with %s and the state %j', async (args, state, status, line) => {
  const { run, giveState, receipts } = teamLoopAtWork()
  for (const [name, value] of Object.entries(state)) giveState(name, value)
  expect(await run(CADENCE, args)).toMatchObject({ status, line })
  expect(receipts(CADENCE)).toMatchObject([{ ok: status === 0 }])
})

test('a pass that takes too long is ended', async () => {
  const { run, giveScript, receipts } = teamLoopAtWork({ TEAM_HUB_LOOP_RUNNER_TIMEOUT_MS: '1' })
  giveScript('team-hub-loop-runner', 'setTimeout(() => {}, 60_000)')
  await run(CADENCE)
  expect(receipts(CADENCE)[0].ticks).toMatchObject([
    { status: null, reason: 'runner exceeded the tick budget' },
  ])
})

/** Answers the files, newest first. Thirty of a kind stay whatever their age. */
function leaveOldReceipts(projectPath: string): string[] {
  const files = Array.from({ length: 31 }, (_, day) =>
    join(projectPath, `nuvro/runs/old-2025-01-01T00-00-${day}Z.json`),
  )
  writeTree('/', Object.fromEntries(files.map(file => [file, '{}'])))
  for (const [age, file] of files.entries()) utimesSync(file, 1000 - age, 1000 - age)
  return files
}

test('a run of a single tick clears old receipts away, once a day', async () => {
  const { run, projectPath } = teamLoopAtWork()
  const leftAfterRun = async () => {
    const files = leaveOldReceipts(projectPath)
    await run(CADENCE, '--once')
    return files.filter(existsSync).length
  }
  expect([await leftAfterRun(), await leftAfterRun()]).toEqual([30, 31])
})

test('an endless run outlasts a failed tick, prunes at the twentieth, and ends at a pause', async () => {
  const { projectPath, host, giveState, receipts } = teamLoopAtWork()
  const oldest = leaveOldReceipts(projectPath).at(-1)!

  const passed = {
    ok: true,
    status: 0,
    stdout: '{"executedCount":2}\n',
    stderr: '',
    error: '',
    timedOut: false,
    durationMs: 0,
  }
  const run = vi.fn(async () => passed).mockResolvedValueOnce({ ...passed, ok: false, status: 1, stdout: '' })
  const oldestIsThere: boolean[] = []
  async function wait(ms: number) {
    expect(ms).toBe(30_000)
    expect(receipts(CADENCE)).toMatchObject([{ ticksRun: oldestIsThere.length + 1 }])
    if (oldestIsThere.push(existsSync(oldest)) === 51) giveState(CONTROL, { paused: true })
  }
  const summary = await runCadence(
    {
      ...{
        projectPath,
        execute: false,
        autonomyConfirmed: false,
        limit: 1,
        ticks: Infinity,
        intervalMinutes: 0.5,
      },
      ...{
        stopOnFail: false,
        letsRest: true,
        ignorePause: false,
        maintainsCompanyShape: false,
        companyShapeStatusFixture: null,
      },
    },
    { host: { ...host, run }, wait },
  )
  expect(summary).toMatchObject({ ok: true, pausedMidRun: true, ticks: 51, executedCount: 100 })
  expect(receipts(CADENCE)[0].ticks).toHaveLength(50)
  expect(oldestIsThere.indexOf(false) + 1).toBe(20)
})
