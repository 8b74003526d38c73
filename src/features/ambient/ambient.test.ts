import { expect, test, vi } from 'vitest'
import { ambientAtWork, until } from '../../../test/support/ambientAtWork'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createAmbientLearning } from '../../lib/ambient/learning/learningStore'
import { isPidAlive } from '../../lib/base/process/processIdentity'
import { ambientFeature } from './ambient'

function channels() {
  const { bridge, tarquen } = fakeBridge()
  const { service, room } = ambientAtWork()
  const learning = createAmbientLearning(temporaryFolder())
  const daily = {
    pause: vi.fn(),
    resume: vi.fn(),
    maybeRun: vi.fn(),
    cardLine: vi.fn(() => 'Getting better'),
  }
  const needs = {
    isTrustedSender: vi.fn(() => true),
    buildService: vi.fn(async () => service),
    approveReadPath: vi.fn(),
    now: vi.fn(() => 100_000),
  }
  const feature = ambientFeature({
    ...needs,
    bridge,
    push() {},
    learning: async () => learning,
    daily: async () => daily,
    safeTaskCaptureProjectPathAsync: async () => null,
  })
  return { ...needs, ...feature, tarquen, service, room, learning, daily }
}

test('a start takes its turn from the daily run, and is told as it went even where the extras fail', async () => {
  const { tarquen, service, learning, daily, approveReadPath, isTrustedSender, isActive } = channels()
  const start = vi.spyOn(service, 'start').mockRejectedValueOnce(new Error(''))
  isTrustedSender.mockReturnValueOnce(false)
  expect(await tarquen.nightModeStart({})).toEqual({ ok: false, error: 'untrusted sender' })
  expect(await tarquen.nightModeStart({})).toEqual({
    ok: false,
    state: 'idle',
    error: 'ambient mode start failed',
  })

  approveReadPath.mockRejectedValue(new Error('The disk is full.'))
  expect(await tarquen.nightModeStart({ projectPath: '/etc', wakeWords: 'oak' })).toMatchObject({
    ok: true,
    state: 'listening',
    progressLine: 'Getting better',
  })
  expect(start).toHaveBeenLastCalledWith({ projectPath: null, wakeWords: 'oak' })
  expect([(await learning.state()).wakeWords, isActive()]).toEqual([['oak'], true])
  expect([daily.resume.mock.calls.length, daily.maybeRun.mock.calls.length]).toEqual([2, 2])
})

test.each(['stop', 'quit', 'closed window'] as const)(
  'a %s while a start waits for the daily run leaves the microphone off',
  async end => {
    const { tarquen, room, daily, shutdown, endListening } = channels()
    const ends = {
      stop: () => tarquen.nightModeStop(),
      quit: shutdown,
      'closed window': () => endListening('window_closed'),
    }
    daily.pause.mockImplementation(ends[end])
    expect(await tarquen.nightModeStart({})).toMatchObject({ state: 'idle' })
    expect(room.calls('uv')).toEqual([])
  },
)

test('the microphone goes off with the last window', async () => {
  const { tarquen, room, endListening, isActive } = channels()
  await tarquen.nightModeStart({ preset: 'night' })
  const { pid } = await vi.waitUntil(() => room.listeners()[0], 20_000)
  // The folder doesn't depend on where the application was started: uv and Python run what lies in theirs.
  expect(new Set(room.calls('uv').map(({ cwd }) => cwd))).toEqual(new Set(['/']))
  endListening('window_closed')
  await until(() => expect([isActive(), isPidAlive(pid)]).toEqual([false, false]))
})

test('taps need no service, and looking at an idle one has its jobs read at most every 15 s', async () => {
  const { tarquen, service, learning, buildService, now } = channels()
  const [date, id] = ['2026-03-01', 'a']
  await learning.register(date, {
    id,
    kind: 'auto-action',
    sessionAt: 's',
    line: '',
    label: '',
    probability: 1,
  })
  expect(await tarquen.ambientOutcomeTap({ date, id, tap: 'Wrong' })).toMatchObject({
    learning: { bar: 0.73 },
  })
  expect(await tarquen.ambientOutcomeItems(date)).toMatchObject({ ok: true, items: [{ tap: 'Wrong' }] })
  expect(await tarquen.ambientOutcomeMissed({ date, sessionAt: '' })).toEqual({
    ok: false,
    error: 'ambient session required',
  })
  expect(buildService).not.toHaveBeenCalled()

  const refreshJobs = vi.spyOn(service, 'refreshJobs')
  for (const time of [100_000, 101_000, 116_000]) {
    now.mockReturnValue(time)
    expect(await tarquen.nightModeStatus()).not.toHaveProperty('progressLine')
  }
  expect([refreshJobs.mock.calls.length, buildService.mock.calls.length]).toEqual([2, 1])
})
