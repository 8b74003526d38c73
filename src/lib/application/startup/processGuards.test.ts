import { execFile } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'

/** A main process in small, which prints its app-data folder and then does this work. */
const mainProcess = (work: string) => `
  import { createTelemetryLog } from '../../telemetry/telemetryLog'
  import { createLaunchTrace } from './launchTrace'
  import { installProcessGuards } from './processGuards'
  import { temporaryUserData } from './temporaryUserData'

  const telemetry = createTelemetryLog({
    filePath: 'data/telemetry.jsonl',
    queueFileOperation: async () => {},
    agentRun: false,
  })
  installProcessGuards({ ...telemetry, ...createLaunchTrace({ path: 'trace', isPackaged: false }) })
  console.log(temporaryUserData())
  ${work}`

async function run(work: string) {
  const cwd = temporaryFolder()
  const outfile = join(cwd, 'main.mjs')
  const stdin = { contents: mainProcess(work), resolveDir: import.meta.dirname }
  await build({ stdin, outfile, bundle: true, platform: 'node', format: 'esm' })
  const { code, output } = await new Promise<{ code: unknown; output: string }>(resolve => {
    execFile(process.execPath, [outfile], { cwd }, (error, output) =>
      resolve({ code: error?.code ?? 0, output }),
    )
  })
  const [userData, ...printed] = output.trim().split('\n')
  expect(userData).toContain('tarquen-test-run-')
  expect(existsSync(userData!)).toBe(false)
  const read = (file: string) => (existsSync(join(cwd, file)) ? readFileSync(join(cwd, file), 'utf8') : '')
  return { code, printed, telemetry: read('data/telemetry.jsonl'), trace: read('trace') }
}

test('an exception that nobody caught ends the process, and all that was logged is in the file', async () => {
  const { code, telemetry, trace } = await run(`
    telemetry.logTelemetry('turn_end')
    setTimeout(() => { throw new Error('x'.repeat(300)) })`)
  expect(code).toBe(1)
  expect(telemetry).toMatch(/"turn_end".*\n.*"main_uncaught_exception","message":"x{200}"/)
  expect(trace).toMatch(/"uncaught-exception".*"message":"x{300}"/)
})

test('a promise that failed unnoticed ends nothing, nor does a reader that has gone', async () => {
  const { code, printed, trace } = await run(`
    Promise.reject('nobody listens')
    process.stderr.emit('error', Object.assign(new Error('gone'), { code: 'EPIPE' }))
    setTimeout(() => console.log('still here'), 20)`)
  expect({ code, printed }).toEqual({ code: 0, printed: ['still here'] })
  expect(trace).toMatch(/"unhandled-rejection".*"message":"nobody listens"/)
})
