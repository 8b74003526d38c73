import { execFile } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'

/** A process of its own with the guards in place, ending the way `work` makes it end. */
async function runGuarded(work: string) {
  const folder = temporaryFolder()
  const script = join(folder, 'main.mjs')
  const contents = `
    import { createTelemetryLog } from '../telemetry/telemetryLog'
    import { createLaunchTrace } from './launchTrace'
    import { installProcessGuards } from './processGuards'
    import { temporaryUserData } from './temporaryUserData'

    const telemetry = createTelemetryLog({
      filePath: ${JSON.stringify(join(folder, 'data/telemetry.jsonl'))},
      agentRun: false,
      queueFileOperation: async () => {},
    })
    const { writeLaunchTrace, tracedImport } = createLaunchTrace({ path: ${JSON.stringify(join(folder, 'trace'))}, isPackaged: false })
    installProcessGuards({ writeLaunchTrace, ...telemetry })
    console.log(temporaryUserData())
    telemetry.logTelemetry('turn_end')
    ${work}`
  const stdin = { contents, resolveDir: import.meta.dirname }
  await build({ stdin, bundle: true, platform: 'node', format: 'esm', outfile: script })
  const end = await new Promise<{ code: unknown; output: string }>(resolve => {
    execFile(process.execPath, [script], (error, output) => resolve({ code: error?.code ?? 0, output }))
  })
  const [userData, ...printed] = end.output.trim().split('\n')
  return {
    code: end.code,
    printed,
    userDataLeft: existsSync(userData!),
    telemetry: lines(join(folder, 'data/telemetry.jsonl')).map(({ kind, message }) => [kind, message]),
    trace: lines(join(folder, 'trace')).map(({ event, details }) => [
      event,
      details.label ?? details.message,
    ]),
  }
}

const lines = (file: string) =>
  existsSync(file)
    ? readFileSync(file, 'utf8')
        .trim()
        .split('\n')
        .map(line => JSON.parse(line))
    : []

test('a module that fails while loading ends the process, and everything known of it is on the disk', async () => {
  const end = await runGuarded(`
    await tracedImport('works', './works', async () => ({}))
    await tracedImport('broken', './broken', async () => { throw new Error('x'.repeat(300)) })`)
  expect(end).toEqual({
    code: 1,
    printed: [],
    userDataLeft: false,
    telemetry: [
      ['turn_end', undefined],
      ['main_uncaught_exception', 'x'.repeat(200)],
    ],
    trace: [
      ['require-before', 'works'],
      ['require-after', 'works'],
      ['require-before', 'broken'],
      ['uncaught-exception', 'x'.repeat(300)],
    ],
  })
})

test('a promise that failed unnoticed and a reader that has gone end nothing', async () => {
  const end = await runGuarded(`
    Promise.reject('nobody listens')
    process.stderr.emit('error', Object.assign(new Error('gone'), { code: 'EPIPE' }))
    setTimeout(() => console.log('still here'), 50)`)
  expect(end).toMatchObject({
    code: 0,
    printed: ['still here'],
    trace: [['unhandled-rejection', 'nobody listens']],
  })
})
