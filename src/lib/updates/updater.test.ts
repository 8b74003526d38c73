import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateListener } from './client/updateClient'
import { createUpdater, type UpdaterNeeds } from './updater'
import { createUpdateState } from './updateState'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const pass = vi.advanceTimersByTimeAsync

function running(changed: Partial<UpdaterNeeds> = {}) {
  const logTelemetry = vi.fn()
  const broadcastUpdateState = vi.fn()
  const client = {
    check: vi.fn(async () => {}),
    isInstallerReady: vi.fn(() => true),
    confirmInstallable: vi.fn(),
    installAfterExit: vi.fn(),
  }
  const handoff = { begin: vi.fn(), abandon: vi.fn(), finish: vi.fn() }
  const app = { quit: vi.fn(), exit: vi.fn() }
  let tell!: UpdateListener
  const updater = createUpdater({
    build: 'released',
    state: createUpdateState({
      feedUrl: 'feed',
      currentVersion: '1.0.0',
      broadcastUpdateState,
      logTelemetry,
    }),
    openClient(listener) {
      tell = listener
      return client
    },
    handoff,
    app,
    telemetry: { logTelemetry, rawEmitBootTelemetry: logTelemetry },
    ...changed,
  })
  updater.startAutoUpdateLoop()
  const logged = (kind: string) =>
    logTelemetry.mock.calls.filter(call => call[0] === kind).map(call => call[1])
  async function restart() {
    tell.downloaded('1.1.0')
    expect(updater.installUpdate()).toEqual({ ok: true })
    await pass(0)
  }
  return { updater, client, handoff, app, tell, logged, broadcastUpdateState, restart }
}

test.each([
  ['development', 'Auto-update is disabled in development builds.'],
  ['local-preview', 'This local preview updates manually.'],
  ['test-copy', 'Auto-update is unavailable in this build.'],
] as const)('a %s build never looks, which is no failure', async (build, reason) => {
  const { updater, logged } = running({ build })
  expect(await updater.checkForUpdatesNow()).toMatchObject({
    status: 'disabled',
    enabled: false,
    error: reason,
  })
  expect(logged('updater_state')).toEqual([
    { status: 'disabled', currentVersion: '1.0.0', availableVersion: null, downloadedVersion: null, reason },
  ])
  expect(vi.getTimerCount()).toBe(0)
})

test('a build without its update configuration says where to get the latest', () => {
  const { updater, logged } = running({ openClient: () => readFileSync('/nowhere/app-update.yml') as never })
  expect(updater.installUpdate()).toEqual({
    ok: false,
    error: expect.stringContaining('cannot update itself'),
  })
  expect(logged('update_unsupported_build')).toMatchObject([
    { reason: 'missing_app_update_yml', code: 'ENOENT' },
  ])
  expect(vi.getTimerCount()).toBe(0)
})

test('it looks after 15 seconds and every four hours, through failures, until an update waits', async () => {
  const { updater, client, tell, logged, broadcastUpdateState } = running()
  client.check.mockRejectedValueOnce(new Error('Offline.'))
  await pass(15_000)
  expect(updater.updateStatus()).toMatchObject({ status: 'error', error: 'Offline.', enabled: true })
  await pass(4 * 3_600_000)
  await Promise.all([updater.checkForUpdatesNow(), updater.checkForUpdatesNow()])
  expect(client.check).toHaveBeenCalledTimes(3)

  tell.available('1.1.0')
  for (const percent of [10, 60]) tell.progress({ percent, transferred: percent, total: 100 })
  expect(broadcastUpdateState.mock.lastCall).toMatchObject([{ progress: { percent: 60 } }])
  expect(updater.installUpdate()).toEqual({ ok: false, error: 'No downloaded update is ready to install.' })
  tell.downloaded('1.1.0')
  await pass(4 * 3_600_000)
  expect(client.check).toHaveBeenCalledTimes(3)
  expect(
    logged('updater_state')
      .map(line => line.status)
      .join(),
  ).toBe('idle,error,available,downloading,downloaded')

  updater.aboutToQuit()
  updater.exiting()
  expect(client.installAfterExit).toHaveBeenCalledWith({ relaunch: false })
})

test('the restart waits for the installer, and then nobody holds it for more than five seconds', async () => {
  const { updater, client, handoff, app, tell, logged, restart } = running()
  client.isInstallerReady.mockReturnValue(false)
  await restart()
  await pass(1000)
  expect([handoff.begin.mock.calls, app.quit.mock.calls]).toEqual([[], []])
  client.isInstallerReady.mockReturnValue(true)
  await pass(200)
  expect([handoff.begin.mock.calls, app.quit.mock.calls]).toEqual([[['1.1.0']], [[]]])

  updater.aboutToQuit()
  await pass(3000)
  updater.aboutToQuit()
  tell.failed(new Error('Too late.'))
  await pass(2000)
  expect(app.exit.mock.calls).toEqual([[0]])
  expect(logged('update_quit_forced')).toEqual([{ ms: 5000 }])
  expect(handoff.abandon).not.toHaveBeenCalled()
  updater.exiting()
  expect(client.installAfterExit).toHaveBeenCalledWith({ relaunch: true })
})

test.each([
  {
    why: 'an installer that never gets ready',
    isReady: false,
    status: 'downloaded',
    line: 'still getting ready',
  },
  { why: 'a failure during the wait', isReady: false, fails: true, status: 'error', line: 'Disk full.' },
  {
    why: 'an update that has vanished',
    isReady: true,
    isGone: true,
    status: 'downloaded',
    line: 'did not start',
  },
  { why: 'a quit that never begins', isReady: true, status: 'downloaded', line: 'did not start' },
])('the restart is given up after $why', async ({ isReady, fails, isGone, status, line }) => {
  const { updater, client, handoff, app, tell, logged, restart } = running()
  client.isInstallerReady.mockReturnValue(isReady)
  client.confirmInstallable.mockImplementation(() => isGone && readFileSync('/nowhere'))
  await restart()
  if (fails) tell.failed(new Error('Disk full.'))
  await pass(90_000)
  expect(updater.updateStatus()).toMatchObject({ status, error: expect.stringContaining(line) })
  expect(logged('update_quit_abandoned')).toMatchObject([{ handedOver: isReady }])
  expect(handoff.abandon).toHaveBeenCalledOnce()

  updater.aboutToQuit()
  await pass(5000)
  expect(app.exit).not.toHaveBeenCalled()
})
