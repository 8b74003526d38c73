import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startBound } from '../../../../../test/support/boundProcess'
import { loopControlAtWork } from '../../../../../test/support/loopControlAtWork'
import { isPidAlive, processIdentity } from '../../../base/process/processIdentity'
import { LOOP_ENABLED_BY } from '../../../memberRuns/tick/othersCredits'
import type { RunningLoop } from '../../loopState'
import { planTeamHubDuration } from './loopRequest'
import { createPauseSwitch } from './pauseSwitch'
import { createLoopResume } from './resume'

const RECORD = 'team-hub-loop-duration.json'
const CONTROL = 'team-hub-loop-control.json'
const ENDLESS = { mode: 'infinity', execute: true }
const eventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 15_000 })

function atWork(options = {}) {
  const loop = loopControlAtWork(options)
  const { projectPath, durationRuns, loopState } = loop
  loop.giveScript('team-hub-loop-runner', '')
  const gate = { folder: null as string | null, state: {} }
  const [logTelemetry, safeProjectPathAsync] = [vi.fn(), vi.fn(async (path: string) => path)]
  return {
    ...loop,
    gate,
    logTelemetry,
    safeProjectPathAsync,
    start: (request: object) => durationRuns.startTeamHubDurationRun(projectPath, request),
    status: () => durationRuns.readTeamHubDurationStatus(projectPath),
    stop: () => durationRuns.stopTeamHubDurationRun(projectPath),
    record: () => loop.state(RECORD),
    flag: loopState.readTarquenLoopState,
    leaveOn: (fields: object) =>
      loopState.writeTarquenLoopState({ on: true, execute: true, projectPath, ...fields } as RunningLoop),
    /** The next launch of the application, once it has tried to resume. */
    async restart() {
      const runs = loop.launch()
      const resume = createLoopResume({
        loopState,
        logTelemetry,
        safeProjectPathAsync,
        resumeDurationRun: runs.resumeDurationRun,
        readFilePermissionMomentState: async () => gate.state,
        protectedProjectFolderForPath: () => gate.folder,
      })
      const watchdog = resume.start()
      await watchdog.attempted.finally(watchdog.stop)
      return { ...resume, ...runs, pauseSwitch: createPauseSwitch(loop.files, runs.letComeBack) }
    },
  }
}

test.each([
  [{}, { minutes: 1, intervalMinutes: 1, ticks: 2 }],
  [
    { minutes: 90, intervalMinutes: -1 },
    { minutes: 60, intervalMinutes: 1, ticks: 61 },
  ],
  [
    { minutes: 10, intervalMinutes: 90 },
    { minutes: 10, intervalMinutes: 60, ticks: 2 },
  ],
  [
    { mode: 'Infinity', intervalMinutes: 'x' },
    { infinite: true, minutes: 0, intervalMinutes: 15, ticks: 0 },
  ],
])('the plan for %j', (request, plan) => {
  expect(planTeamHubDuration(request)).toMatchObject(plan)
})

test('of two starts at once one runs, and its stop and its end are both recorded', async () => {
  const { start, stop, record, flag } = atWork()
  expect(await Promise.all([start(ENDLESS), start(ENDLESS)])).toMatchObject([{ ok: true }, { ok: false }])
  expect(await flag()).toMatchObject({ on: true, mode: 'infinity', minutes: null, pid: record().pid })
  expect(await stop()).toMatchObject({ stopped: true, signal: 'SIGTERM' })
  await eventually(record).toMatchObject({ ok: true, exitSignal: 'SIGTERM', stoppedAt: expect.any(String) })
  expect(await flag()).toMatchObject({ on: false, reason: 'stopped-by-user' })
})

test.each(['stop', 'pause'] as const)('a %s lets the loop wake no further member', async how => {
  const { stop, giveState, durationRuns, pauseSwitch, projectPath } = atWork()
  const { pid } = startBound(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], {})
  giveState('team-hub-member-operate.lock.json', { pid, processIdentity: await processIdentity(pid) })
  expect(await durationRuns.hasWokenMembers(projectPath)).toBe(true)
  await (how === 'stop' ? stop() : pauseSwitch.change(projectPath, { action: how }))
  await eventually(() => isPidAlive(pid)).toBe(false)
})

test('a quit tells the batch of members that the loop has woken to end, and waits for that', async () => {
  const { start, giveState, durationRuns } = atWork()
  await start(ENDLESS)
  const { pid } = startBound(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], {})
  giveState('team-hub-member-operate.lock.json', { pid, processIdentity: await processIdentity(pid) })
  const kill = vi.spyOn(process, 'kill')
  await durationRuns.end()
  expect(kill).toHaveBeenCalledWith(pid, 'SIGTERM')
})

test('how far an endless run has come is known while it works, and after a stop', async () => {
  const { start, stop, status, record } = atWork()
  await start(ENDLESS)
  await eventually(status).toMatchObject({ running: true, cadenceTicks: 1, cadenceOk: true })
  const { cadenceReceiptPath } = (await status()) as { cadenceReceiptPath: string }
  await stop()
  await eventually(record).toMatchObject({ exitSignal: 'SIGTERM', cadenceReceiptPath })
  expect(await status()).toMatchObject({ running: false, cadenceReceiptPath, cadenceTicks: 1 })
})

test('the end of an older child leaves the newer run alone', async () => {
  const { start, stop, record, flag, status } = atWork()
  await start({ execute: true })
  const older = record().pid
  await Promise.all([stop(), start({ execute: true })])
  await eventually(() => isPidAlive(older)).toBe(false)
  expect([await status(), await flag()]).toMatchObject([{ running: true }, { on: true }])
})

test.each([
  ['a bounded run is not', { minutes: 5, execute: true }, { on: false, reason: 'duration-complete' }],
  ['an endless run is', ENDLESS, { on: true }],
  ['a dry run is never', { mode: 'infinity' }, null],
])('after it has ended by itself, %s left on', async (_, request, left) => {
  const { start, status, flag, giveState } = atWork()
  giveState(CONTROL, { paused: true })
  await start(request)
  await eventually(status).toMatchObject({ running: false, cadenceOk: true, cadenceTicks: 0 })
  expect(await flag()).toEqual(left && expect.objectContaining(left))
})

test('a process that has got the recorded id is not taken for the run', async () => {
  const { stop, status, giveState, record } = atWork()
  const stranger = startBound(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], {})
  const recorded = {
    running: true,
    pid: stranger.pid,
    command: `${process.execPath} team-hub-loop-cadence.js`,
  }
  giveState(RECORD, recorded)
  expect(await stop()).toMatchObject({ stopped: false, signal: null })
  giveState(RECORD, recorded)
  expect(await status()).toMatchObject({ running: false })
  expect(record()).toMatchObject({ running: false, finishedAt: expect.any(String) })
  expect(stranger.kill()).toBe(true)
})

test('a run that can’t be recorded is told as failed, and is not left on', async () => {
  const { start, flag, projectPath } = atWork()
  mkdirSync(join(projectPath, '.nuvro/state', RECORD), { recursive: true })
  expect([await start(ENDLESS), await flag()]).toMatchObject([{ ok: false }, null])
})

test('a run that a quit has ended comes back for the rest of its time, and then no more', async () => {
  const { start, record, flag, durationRuns, restart, leaveOn } = atWork()
  await start({ minutes: 30, intervalMinutes: 5, execute: true })
  durationRuns.end()
  await eventually(record).toMatchObject({ running: false })
  const startedAgo = (minutes: number) =>
    leaveOn({ ...{ minutes: 30, intervalMinutes: 5 }, startedAt: new Date(Date.now() - minutes * 60_000) })
  await startedAgo(17.5)
  const next = await restart()
  expect(record()).toMatchObject({ running: true, resumed: true, minutes: 12, ticks: 3 })
  expect(await flag()).toMatchObject({ pid: record().pid, resumedAt: record().startedAt })

  next.end()
  await eventually(record).toMatchObject({ running: false })
  await startedAgo(29.5)
  await restart()
  expect([record(), await flag()]).toMatchObject([
    { running: false },
    { on: false, reason: 'duration-complete' },
  ])
})

test('a loop that a spoken order has stopped stays off until the person resumes it, or the next start', async () => {
  const { leaveOn, restart, record, projectPath } = atWork()
  await leaveOn({ mode: 'infinity' })
  const { stopTeamHubDurationRun, watchTarquenLoop, pauseSwitch } = await restart()
  const stop = () => stopTeamHubDurationRun(projectPath, 'voice')
  expect(await stop()).toMatchObject({ stopped: true })
  await watchTarquenLoop()
  expect(record()).toMatchObject({ running: false })

  await pauseSwitch.change(projectPath, { action: 'resume' })
  await watchTarquenLoop()
  expect(record()).toMatchObject({ running: true })
  await stop()
  await restart()
  expect(record()).toMatchObject({ running: true })
})

test('a loop that comes back still names who has left it on', async () => {
  const { start, restart, giveScript, projectPath, state, durationRuns, record, whoIsIn } = atWork()
  await start(ENDLESS)
  durationRuns.end()
  await eventually(record).toMatchObject({ running: false })

  const heard = JSON.stringify(join(projectPath, '.nuvro/state/heard.json'))
  const tell = `writeFileSync(${heard}, JSON.stringify(process.env.${LOOP_ENABLED_BY}))`
  giveScript('team-hub-loop-runner', `import { writeFileSync } from 'node:fs'; ${tell}`)
  whoIsIn.mockResolvedValue('ben')
  await restart()
  await vi.waitFor(() => expect(state('heard.json')).toBe('ann'), { timeout: 15_000 })
})

test('a run that outlived its application is not doubled, and can be stopped', async () => {
  const { start, record, restart, projectPath } = atWork()
  await start(ENDLESS)
  const { pid } = record()
  const next = await restart()
  expect(await next.stopTeamHubDurationRun(projectPath)).toMatchObject({ stopped: true, pid })
  await eventually(() => isPidAlive(pid)).toBe(false)
})

test('a loop in a protected folder waits until the person was told, and then while it is paused', async () => {
  const { leaveOn, gate, restart, logTelemetry, safeProjectPathAsync, projectPath, giveState, receipts } =
    atWork()
  const resumes = () => receipts('team-hub-loop-duration-resume')
  await leaveOn({ mode: 'infinity' })
  gate.folder = 'Documents'
  const { watchTarquenLoop, takeDeferredFolder } = await restart()
  gate.state = { fullDiskAccess: { dismissed: true } }
  await watchTarquenLoop()
  expect(logTelemetry.mock.calls).toEqual([
    ['loop_resume_deferred', { reason: 'protected_folder_unseen_permission' }],
  ])
  expect(safeProjectPathAsync).not.toHaveBeenCalled()

  expect(takeDeferredFolder()).toBe(projectPath)
  giveState(CONTROL, { paused: true })
  await watchTarquenLoop()
  expect(resumes()).toEqual([])
  giveState(CONTROL, { paused: false })
  await watchTarquenLoop()
  expect(resumes()).toMatchObject([{ ok: true, infinite: true, intervalMinutes: 15 }])
})

test('only a loop that acts comes back', async () => {
  const { leaveOn, restart, flag, status } = atWork()
  await leaveOn({ execute: false })
  await restart()
  expect([await flag(), await status()]).toMatchObject([
    { on: false, reason: 'not-execute' },
    { found: false },
  ])
})

test('in the self-test nothing is started, and the stop spares the application', async () => {
  const { start, stop, flag } = atWork({ isSelfTest: true })
  expect(await start({ minutes: 2, limit: 2, execute: true })).toMatchObject({
    pid: process.pid,
    executedCount: 6,
  })
  expect([await flag(), await stop()]).toMatchObject([null, { stopped: true }])
})
