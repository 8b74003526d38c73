import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../../test/fakes/mac/fakeMac'
import { loopControlAtWork } from '../../../../../test/support/loopControlAtWork'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

function atWork(isSelfTest: boolean) {
  const loop = loopControlAtWork({ isSelfTest, env: fakeMac().env })
  const { projectPath } = loop
  const voice = voiceActionsAtWork({ loop })
  return {
    ...loop,
    ...voice,
    ask: (what: string, fields = {}) => voice.act(`orchestration_${what}`, { projectPath, ...fields }),
    read: (path: unknown) => JSON.parse(readFileSync(join(projectPath, String(path)), 'utf8')),
  }
}

test('what lets the team work needs a second confirmation, and keeps within its bounds', async () => {
  const { ask, act, autonomy, projectPath, read, clipboard } = atWork(true)
  const files = () => readdirSync(projectPath, { recursive: true })
  const before = files()
  for (const answer of [
    await ask('run_once', { execute: true }),
    await ask('run_goal_budget', { execute: true }),
    await ask('run_duration'),
  ])
    expect(answer.code).toBe('confirm_autonomy_policy_required')
  expect(files()).toEqual(before)
  expect((await ask('status', { projectPath: '/' })).error).toBe(
    'Select a known local project before checking orchestration status.',
  )

  expect((await ask('run_once', { limit: 0 })).message).toMatch(
    /^Checked one orchestration heartbeat. Selected 1 lane without executing. Next: /,
  )
  expect((await ask('run_goal_budget', { execute: true, ticks: 8, limit: 4, ...autonomy() })).message).toBe(
    'Ran bounded orchestration budget for 5 goals. Executed 15 lanes.',
  )

  const { observed } = await ask('control', { action: 'pause' })
  expect(read(observed?.receiptPath)).toMatchObject({
    source: 'voice-desktop-action',
    after: { reason: 'paused from voice', updatedBy: 'voice' },
  })
  expect((await ask('status')).message).toBe('Orchestrator is paused; next decision idle.')
  await act('copy_orchestration_context', { projectPath })
  expect(clipboard.text).toMatch(
    /Loop: paused\n.*blocked lanes 0; nuvro\/runs\/.*\nTimed loop: not running\nAlways-on: not installed$/s,
  )
})

test('of two timed runs one starts, and it does not come back after a restart', async () => {
  const { ask, autonomy, loopState, read } = atWork(false)
  const start = () => ask('run_duration', { execute: true, minutes: 90, mode: 'infinity', ...autonomy() })
  await ask('control', { action: 'pause' })
  const [first, second] = [await start(), await start()]
  expect(first).toMatchObject({
    message: 'Started timed orchestration for 60 minutes.',
    observed: { ticks: 61 },
  })
  expect(second).toMatchObject({
    error: 'A timed orchestration loop is already running.',
    observed: { pid: first.observed?.pid },
  })
  expect((await ask('status')).message).not.toContain('paused')
  expect(read(first.observed?.receiptPath).source).toBe('voice-desktop-action')
  expect(await loopState.readTarquenLoopState()).toBeNull()
  expect(await ask('duration_control', { action: 'stop' })).toMatchObject({
    action: 'stop',
    message: 'Stopped timed orchestration.',
  })
  expect(await ask('duration_control')).toMatchObject({
    action: 'status',
    message: 'Timed orchestration is not running.',
  })
})

test('a paused loop that was left on does not come back after a timed run', async () => {
  const { ask, autonomy, durationRuns, projectPath } = atWork(false)
  const isRunning = async () => (await durationRuns.readTeamHubDurationStatus(projectPath)).running
  const endRun = async (pid: unknown) => {
    process.kill(Number(pid))
    await expect.poll(isRunning).toBe(false)
  }
  const endless = await durationRuns.startTeamHubDurationRun(projectPath, { mode: 'infinity', execute: true })
  await ask('control', { action: 'pause' })
  await endRun(Object(endless).pid)
  const { observed } = await ask('run_duration', { execute: true, minutes: 1, ...autonomy() })
  await endRun(observed?.pid)

  await durationRuns.resumeDurationRun(projectPath)
  expect(await isRunning()).toBe(false)
  await ask('control', { action: 'resume' })
  await durationRuns.resumeDurationRun(projectPath)
  expect(await isRunning()).toBe(true)
})

test('a record that points at the run of another project stops nothing', async () => {
  const [own, other] = [atWork(false), atWork(false)]
  await other.ask('run_duration', other.autonomy())
  const record = '.nuvro/state/team-hub-loop-duration.json'
  await own.files.save(join(own.projectPath, record), other.read(record))
  expect((await own.ask('duration_control', { action: 'stop' })).message).toBe(
    'Timed orchestration was not running.',
  )
})

test('in a folder that the person doesn’t trust the team isn’t started, whatever they say', async () => {
  const { ask, autonomy, isTrusted, commands, projectPath } = atWork(false)
  isTrusted.mockResolvedValue(false)
  for (const what of ['run_once', 'run_goal_budget', 'run_duration'])
    expect((await ask(what, { execute: true, ...autonomy() })).error).toContain('trust')
  expect([commands(), readdirSync(projectPath)]).toEqual([[], []])
})
