import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import type { NativeProblemRun } from '../../../../types'
import { isPidAlive, processIdentity } from '../../../base/process/processIdentity'
import type { RunRequest } from '../job'
import { createNativeProblemLoopRuntime } from './nativeProblemLoopRuntime'

/** Runs its problem's text as a program, and stays alive until that ends it. */
const WORKER = `const { problem } = JSON.parse(require('fs').readFileSync(process.argv[3], 'utf8'))
const line = fields => JSON.stringify({ nativeProblemLoop: true, ...fields }) + '\\n'
const tell = fields => process.stdout.write(line(fields))
const stay = setInterval(() => {}, 1000)
eval(problem)`

function atWork() {
  const folder = temporaryFolder()
  const [stateDir, workerPath] = [join(folder, 'runs'), join(folder, 'worker.cjs')]
  writeFileSync(workerPath, WORKER)
  mkdirSync(stateDir)
  const events: NativeProblemRun[] = []
  function launch() {
    const runtime = createNativeProblemLoopRuntime({ stateDir, workerPath, emit: run => events.push(run) })
    onTestFinished(runtime.shutdown)
    const ask = (problem: string, more?: Partial<RunRequest>) =>
      runtime.start({
        projectPath: folder,
        sourceThreadId: 't',
        target: 'project',
        cliRoot: '',
        problem,
        ...more,
      })
    const start = async (...wanted: Parameters<typeof ask>) =>
      ((await ask(...wanted)) as { run: NativeProblemRun }).run
    return { ...runtime, ask, start }
  }
  /** Uses no timer, as tests may replace those. */
  async function reaches({ runId }: NativeProblemRun, news: string) {
    const find = () => events.findLast(run => run.runId === runId && [run.stage, run.taskId].includes(news))
    while (!find()) await new Promise(setImmediate)
    return find()!
  }
  const saved = ({ runId }: NativeProblemRun, ending = '') =>
    readFileSync(join(stateDir, `${runId}.json${ending}`), 'utf8')
  return { stateDir, workerPath, events, launch, reaches, saved }
}

test('runs of one repository wait in line, and a stop makes way', async () => {
  const { launch, reaches, saved, events } = atWork()
  const { start, stop } = launch()
  const first = await start("tell({ stage: 'landing' })")
  const [second, third] = [await start('2'), await start("tell({ stage: 'verifying' })")]
  const elsewhere = await start('2', { projectPath: temporaryFolder() })
  expect([first, second, third, elsewhere].map(({ stage }) => stage)).toEqual([
    'building',
    'queued',
    'queued',
    'building',
  ])
  expect((await start(" TELL({ stage: 'landing' }) ")).runId).toBe(first.runId)

  await reaches(first, 'landing')
  const { pid } = JSON.parse(saved(first))
  expect(await stop(second.runId)).toMatchObject({ run: { stage: 'stopped' } })
  expect(await stop(first.runId)).toMatchObject({
    run: { stage: 'blocked', message: expect.stringContaining('Check main') },
  })
  await reaches(third, 'verifying')
  expect([isPidAlive(pid), saved(first, '.stop')]).toEqual([false, 'operator stopped'])
  expect(events.filter(({ runId }) => runId === second.runId).map(({ stage }) => stage)).toEqual([
    'queued',
    'stopped',
  ])
  const stamps = events.flatMap(({ runId, updatedAt }) => (runId === first.runId ? updatedAt : []))
  expect(stamps).toEqual([...new Set(stamps)].sort())
})

test.each([
  [
    "process.stdout.write('x'.repeat(2e5) + '\\n' + line({ stage: 'merged', message: 'On main.' }) + line({ stage: 'blocked' })); clearInterval(stay)",
    'merged',
    'On main.',
  ],
  [
    "tell({ stage: 'merged', runId: 'other' }); console.log('{\"stage\":\"merged\"}'); clearInterval(stay)",
    'blocked',
    'The fix exited before verified completion (exit 0).',
  ],
  [
    "process.kill(process.pid, 'SIGKILL')",
    'blocked',
    'The fix exited before verified completion (exit null).',
  ],
])('only its own progress lines count: %s', async (problem, stage, message) => {
  const { launch, reaches } = atWork()
  expect(await reaches(await launch().start(problem), stage)).toMatchObject({ message })
})

test('only a new task gives an attempt its full time, twice at most', async () => {
  const { launch, reaches, saved } = atWork()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { start } = launch()
  const run = await start(`const ids = [...'ABCD']
    const next = () => tell({ stage: 'building', taskId: ids.shift() })
    process.on('SIGUSR2', next); next()`)
  await reaches(run, 'A')
  for (const taskId of 'BCD') {
    vi.advanceTimersByTime(20 * 60_000)
    process.kill(JSON.parse(saved(run)).pid, 'SIGUSR2')
    await reaches(run, taskId)
  }
  vi.advanceTimersByTime(5 * 60_000)
  expect((await reaches(run, 'blocked')).message).toContain('The fix attempt reached its time limit.')
  expect(saved(run, '.stop')).toBe('timeout')
})

test('what could not be saved, or is too long, is not started', async () => {
  const { launch, stateDir } = atWork()
  const { ask, ready, list } = launch()
  await ready
  expect(await ask('x'.padEnd(8001))).toEqual({
    ok: false,
    error: 'A conversation and a bounded problem description are required.',
  })
  expect(readdirSync(stateDir)).toEqual([])
  rmSync(stateDir, { recursive: true })
  writeFileSync(stateDir, '')
  await expect(ask('1')).rejects.toThrow()
  expect((await list('t')).runs).toEqual([])
})

test('a restart blocks what was open, and kills only its own workers', async () => {
  const { launch, stateDir, workerPath } = atWork()
  const [own, stranger] = ['problem-a', 'problem-b'].map(runId => {
    const file = join(stateDir, `${runId}.json`)
    const child = spawn(process.execPath, [
      '-e',
      'setInterval(() => {}, 1000)',
      workerPath,
      join(stateDir, 'problem-a.json'),
    ])
    onTestFinished(() => void child.kill())
    writeFileSync(file, JSON.stringify({ runId, stage: 'building', sourceThreadId: 't', pid: child.pid }))
    return child
  })
  const killed = once(own!, 'exit')
  writeFileSync(join(stateDir, 'problem-c.json'), '{')
  const { list } = launch()
  expect((await list('t')).runs.map(({ stage }) => stage)).toEqual(['blocked', 'blocked', 'blocked'])
  expect((await list('other')).runs).toMatchObject([{ problem: 'A saved fix record could not be read.' }])
  await killed
  expect(isPidAlive(stranger!.pid)).toBe(true)
})

test('what another living copy of the application works on is left to it', async () => {
  const { launch, stateDir } = atWork()
  const copy = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  onTestFinished(() => void copy.kill())
  const start = await processIdentity(copy.pid)
  const owners = { a: start, b: undefined, c: 'Thu Jan  1 00:00:00 1970' }
  for (const [name, ownerStart] of Object.entries(owners)) {
    const run = {
      runId: `problem-${name}`,
      stage: 'building',
      sourceThreadId: 't',
      ownerPid: copy.pid,
      ownerStart,
    }
    writeFileSync(join(stateDir, `problem-${name}.json`), JSON.stringify(run))
  }
  const { list, shutdown } = launch()
  const stages = async () =>
    Object.fromEntries((await list('t')).runs.map(({ runId, stage }) => [runId.at(-1), stage]))
  // The last run's owner has ended, and another program has its process id.
  expect(await stages()).toEqual({ a: 'building', b: 'building', c: 'blocked' })
  await shutdown()
  expect(readdirSync(stateDir).filter(name => name.endsWith('.stop'))).toEqual(['problem-c.json.stop'])

  const ended = { runId: 'problem-a', stage: 'merged', sourceThreadId: 't' }
  writeFileSync(join(stateDir, 'problem-a.json'), JSON.stringify(ended))
  copy.kill('SIGKILL')
  await once(copy, 'exit')
  expect(await stages()).toEqual({ a: 'merged', b: 'blocked', c: 'blocked' })
})
