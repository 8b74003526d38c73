import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startBound } from '../../../../test/support/boundProcess'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { processCommandLine, processIdentity } from '../../base/process/processIdentity'
import { memberLoopFilePath } from '../loopFiles'
import { acquireOperateLease, type OperateLease } from './operateLease'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

function setUp() {
  const root = temporaryFolder()
  const [file, stopFile] = [memberLoopFilePath(root, 'ada', 'lock'), memberLoopFilePath(root, 'ada', 'stop')]
  mkdirSync(dirname(file), { recursive: true })
  async function acquire(onStop?: () => void) {
    const answer = await acquireOperateLease({ root, member: 'ada', maxWallSeconds: 900, onStop })
    if (answer.acquired) onTestFinished(answer.release)
    return answer
  }
  return { file, stopFile, acquire, stored: () => JSON.parse(readFileSync(file, 'utf8')) }
}

async function runningWith(...args: string[]) {
  const child = startBound(process.execPath, ['-e', 'process.stdin.resume()', ...args], {})
  onTestFinished(() => void child.kill())
  await expect.poll(() => processCommandLine(child.pid), { timeout: 10_000 }).toContain('stdin')
  return child.pid
}

const { pid } = process

test.each<[string, boolean, () => unknown]>([
  ['a process that has gone', true, () => ({ pid: spawnSync('true').pid, expires_at_ms: Date.now() + 1e6 })],
  ['an earlier process of this id', true, () => ({ pid, process_identity: 'Mon Jan  1 00:00:00 2001' })],
  [
    'a living holder, long overdue',
    false,
    async () => ({ pid, process_identity: await processIdentity(pid), expires_at_ms: 1 }),
  ],
  [
    'a living holder that wrote its local time',
    false,
    () => {
      vi.stubEnv('TZ', 'Asia/Tokyo')
      return { pid, process_identity: String(execFileSync('ps', ['-p', `${pid}`, '-o', 'lstart='])).trim() }
    },
  ],
  [
    'a living holder while the process list fails',
    false,
    () => {
      vi.stubEnv('PATH', '/nowhere')
      return { pid, process_identity: 'Mon Jan  1 00:00:00 2001' }
    },
  ],
  [
    'an unknown process, in time',
    false,
    async () => ({ pid: await runningWith(), expires_at_ms: Date.now() + 1e6 }),
  ],
  ['an unrelated program, overdue', true, async () => ({ pid: await runningWith(), expires_at_ms: 1 })],
  [
    'a member run, overdue',
    false,
    async () => ({ pid: await runningWith('member-operate.js'), expires_at_ms: 1 }),
  ],
  ['nobody knows whom', false, () => null],
])('a lease of %s is taken over: %s', async (_, isTaken, leaseOf) => {
  const { file, acquire } = setUp()
  const lease = await leaseOf()
  writeFileSync(file, lease ? JSON.stringify(lease) : '{"pid":')
  expect(await acquire()).toMatchObject(
    isTaken ? { acquired: true } : { acquired: false, reason: 'member_already_running', lease },
  )
})

test('a lease is renewed after a minute, tells of a stop once, and is refused while the stop stands', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const { file, stopFile, acquire, stored } = setUp()
  const onStop = vi.fn()
  const held = (await acquire(onStop)) as OperateLease
  expect(stored()).toEqual({ ...held.lease, expires_at_ms: Date.now() + 1_080_000 })
  expect(await acquire()).toMatchObject({ reason: 'member_already_running', lease: held.lease })

  vi.advanceTimersByTime(60_000)
  const renewed = {
    ...held.lease,
    heartbeat_at: new Date().toISOString(),
    expires_at_ms: Date.now() + 1_080_000,
  }
  await expect.poll(stored, { timeout: 10_000 }).toEqual(renewed)

  writeFileSync(stopFile, '')
  expect([held.isStopped(), held.stopSignal.aborted]).toEqual([true, false])
  vi.advanceTimersByTime(3000)
  rmSync(stopFile)
  expect([held.isStopped(), held.stopSignal.aborted, onStop.mock.calls.length]).toEqual([true, true, 1])

  await held.release()
  expect(readdirSync(dirname(file))).toEqual([])
  writeFileSync(stopFile, '')
  expect(await acquire()).toEqual({ acquired: false, reason: 'operator_stopped', file })
  expect(existsSync(file)).toBe(false)
})
