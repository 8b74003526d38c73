import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { isPidAlive, processIdentity } from './processIdentity'

test('a process has one identity in every time zone; an ended one and a group have none', async () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'AAA-9')
  const identity = await processIdentity(process.pid)
  vi.stubEnv('TZ', 'BBB+5')
  expect(identity).toMatch(/\d\d:\d\d:\d\d/)
  expect(await processIdentity(process.pid)).toBe(identity)
  for (const pid of [spawnSync('true').pid, 0, -1]) {
    expect([isPidAlive(pid), await processIdentity(pid)]).toEqual([false, null])
  }
})

test('one that has ended and was never collected is not alive', async () => {
  const parent = spawn('sh', ['-c', 'true & echo $!; exec sleep 60'])
  onTestFinished(() => void parent.kill())
  const [pid] = await once(parent.stdout, 'data')
  await expect.poll(() => isPidAlive(Number(pid))).toBe(false)
})
