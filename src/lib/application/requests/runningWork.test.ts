import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeWindow } from '../../../../test/support/fakeWindow'
import { createRequestRegistry } from './requestRegistry'
import { createRunningWork } from './runningWork'
import { createRuns } from './runs'

test('a quit ends everything, in its order, whatever fails on the way', async () => {
  const runningWork = createRunningWork()
  const { trackActiveRequest, activeRequests } = createRequestRegistry({ runningWork })
  const runs = createRuns(runningWork)
  const steps: string[] = []
  const failing = (step: string) => () => {
    steps.push(step)
    throw new Error(`${step} failed`)
  }

  runningWork.enter('teamHubRuns', { end: failing('team hub') })
  runningWork.enter('orbServers', { end: failing('orb servers') })
  trackActiveRequest('r1', { destroy: failing('first request'), closed: false })
  trackActiveRequest('r2', { destroy: failing('second request'), closed: false })
  const { webContents: sender } = fakeWindow()
  runs.activeCursorRuns.set('r3', {
    tellStopped: failing('marker'),
    reportStopped: failing('meter'),
    cancel: failing('cancel'),
  })
  const tick = vi.fn()
  const timer = setInterval(tick, 1)
  runs.memberAlwaysOnTimers.set('/shop ada', {
    root: '/shop',
    slug: 'ada',
    sender,
    intervalMinutes: 5,
    timer,
    nextTickAt: 0,
  })
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  onTestFinished(() => void child.kill('SIGKILL'))
  runs.memberRuns.take({ kind: 'loop', root: '/shop', slug: 'bo' })
  Object.assign(runs.memberRuns.take({ kind: 'loop', root: '/shop', slug: 'ada' })!, { child })

  runningWork.endAll()
  expect(steps).toEqual(['orb servers', 'first request', 'second request', 'meter', 'cancel', 'team hub'])
  expect([activeRequests.size, runs.activeCursorRuns.size, runs.memberAlwaysOnTimers.size]).toEqual([0, 0, 0])
  expect(await once(child, 'exit')).toEqual([null, 'SIGTERM'])
  expect(tick).not.toHaveBeenCalled()
  expect(runs.memberRuns.all(), 'a loop writes down its own end').toHaveLength(2)
})
