import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { isAnotherProcess, isPidAlive, processIdentity } from './processIdentity'

test('a process has one identity in every time zone; an ended one and a group have none', async () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'AAA-9')
  const identity = await processIdentity(process.pid)
  vi.stubEnv('TZ', 'BBB+5')
  expect(identity).toMatch(/\d/)
  expect(await processIdentity(process.pid)).toBe(identity)
  for (const pid of [spawnSync('true').pid, 0, -1]) {
    expect([isPidAlive(pid), await processIdentity(pid)]).toEqual([false, null])
  }
})

test.runIf(process.platform === 'linux')('a process stays the same when the clock is set', async () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  const identity = await processIdentity(process.pid)
  const afterwards = temporaryFolder()
  writeFileSync(join(afterwards, 'ps'), '#!/bin/sh\necho "Mon Jan  1 00:00:00 2001"\n', { mode: 0o755 })
  vi.stubEnv('PATH', afterwards + delimiter + process.env.PATH)
  expect(await isAnotherProcess(process.pid, identity!)).toBe(false)
  expect(await isAnotherProcess(process.pid, 'Tue Jan  2 00:00:00 2001')).toBe(true)
})

test.runIf(process.platform === 'linux')('a thread is no process', () => {
  const ids = readdirSync('/proc/self/task').map(Number)
  expect(ids.length).toBeGreaterThan(1)
  expect(ids.filter(isPidAlive)).toEqual([process.pid])
})

test('one that has ended and was never collected is not alive', async () => {
  const parent = spawn('sh', ['-c', 'true & echo $!; exec sleep 60'])
  onTestFinished(() => void parent.kill())
  const [pid] = await once(parent.stdout, 'data')
  await expect.poll(() => isPidAlive(Number(pid))).toBe(false)
})
