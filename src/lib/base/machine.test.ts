import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { detectMachine } from './machine'

test('an ordinary start is on this computer, and a stray variable makes it no other', () => {
  const machine = detectMachine({})
  expect(machine).toMatchObject({ platform: process.platform, arch: process.arch })
  expect(machine.program('/usr/bin/open')).toBe('/usr/bin/open')
  expect(() => detectMachine({ TARQUEN_FAKE_MACHINE: 'darwin' })).toThrow('machine.json')
})

test("a test's Mac has its own system programs, and this computer's for the rest", () => {
  const { machine, answer, calls } = fakeMac()
  answer('osascript', { when: 'volume', stdout: '40\n' }, { stderr: 'Not authorized. (-1743)', status: 1 })
  const run = (input: string) =>
    execFileSync(machine.program('osascript'), ['-'], { input, encoding: 'utf8', stdio: 'pipe' })
  expect(run('get volume settings')).toBe('40\n')
  expect(() => run('tell application "Music" to play')).toThrow('-1743')
  expect(calls('osascript')[0]).toEqual({ program: 'osascript', args: ['-'], input: 'get volume settings' })
  expect(machine.program('/bin/ps')).toBe('/bin/ps')
})

test('the chip is named, unless the system does not tell', async () => {
  const { machine, answer } = fakeMac()
  expect(await machine.chip()).toBe('Apple M2 Pro')
  answer('sysctl', { stdout: 'unknown oid', status: 1 })
  expect(await machine.chip()).toBe('')
})
