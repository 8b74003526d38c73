import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createScriptLauncher } from '../../src/lib/base/process/scriptLauncher'
import { fakeMac } from '../../test/fakes/mac/fakeMac'
import { buildSampleScript } from '../../test/support/sampleScript/build'
import { temporaryFolder } from '../../test/support/temporaryFolder'

async function launcher() {
  const appPath = temporaryFolder()
  await buildSampleScript(appPath)
  const { env } = fakeMac()
  const agentPathEnv = () => ({ ...process.env, ...env })
  const runProcessCapture = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async () => appPath })
  return createScriptLauncher({ appPath, agentPathEnv, runProcessCapture })
}

async function start(...given: string[]) {
  const { command, args, env } = (await launcher()).scriptCommand('sample', given)
  const script = spawn(command, args, { env })
  onTestFinished(() => void script.kill('SIGKILL'))
  return { script, ended: once(script, 'close').then(([status, signal]) => status ?? signal) }
}

test.each([
  ['runs on the machine of whoever starts it', '--chip', { status: 0, stdout: 'Apple M2 Pro\n' }],
  ['tells of a wrong argument', '--chop', { status: 1, stderr: expect.stringContaining("'--chop'") }],
])('a script %s', async (_, argument, outcome) => {
  expect(await (await launcher()).captureScript('sample', [argument])).toMatchObject(outcome)
})

test('all of a large output arrives, also when nobody listens to standard error', async () => {
  const { script, ended } = await start('--print', '5000000')
  script.stderr.destroy()
  expect((await text(script.stdout)).length).toBe(5_000_001)
  expect(await ended).toBe(3)
})

test('a reader that leaves does not change how it ends', async () => {
  const { script, ended } = await start('--print', '5000000')
  script.stdout.destroy()
  expect(await ended).toBe(3)
})

test.each([
  ['tidily', 143, 'waiting\ntidied up\n'],
  ['plainly', 'SIGTERM', 'waiting\n'],
])('one that waits %s is stopped', async (how, end, expected) => {
  const { script, ended } = await start('--wait', how)
  let printed = ''
  script.stdout.on('data', part => {
    printed += part
  })
  await once(script.stdout, 'data')
  script.kill()
  expect([await ended, printed]).toEqual([end, expected])
})
