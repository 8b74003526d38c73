import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { stepsAtWork } from '../../../../../test/support/batchSteps'
import { readStepArguments } from './arguments'
import { checkChildReceipt } from './childAnswer'
import type { Step, StepRun } from './step'

const stepThat = (finds: (run: StepRun) => Promise<object> | object): Step => ({
  kind: 'trial-run',
  usage: ['[--out path]'],
  valueOptions: ['--out', '--lane'],
  async work(run) {
    const found = await finds(run)
    return {
      exitStatus: 2,
      laneId: run.given.text('--lane') ?? undefined,
      receipt: head => ({ ...head, ...found }),
    }
  },
})

test('runs of one millisecond each leave their own whole receipt, whatever the lane is called', async () => {
  const { run, root } = stepsAtWork()
  const runs = await Promise.all(
    [1, 2, 3, 4].map(n =>
      run(
        stepThat(() => ({ n })),
        '--lane ../../up',
      ),
    ),
  )
  runs.push(
    await run(
      stepThat(() => ({ n: 5 })),
      '--lane ../../up',
    ),
  )
  for (const { receipt } of runs) {
    expect(receipt.schema).toBe('nuvro.feedback_batch_trial_run.v1')
    expect(readFileSync(receipt.receiptPath, 'utf8')).toBe(`${JSON.stringify(receipt, null, 2)}\n`)
  }
  expect(readdirSync(join(root, 'nuvro/runs')).sort()).toEqual(
    runs.map(({ receipt }) => basename(receipt.receiptPath)).sort(),
  )
})

test('--out names the file, --no-write leaves none, and a receipt that can not be written fails the run', async () => {
  const { run, root, write } = stepsAtWork()
  const step = stepThat(() => ({}))
  expect((await run(step, '--out kept/here.json')).receipt.receiptPath).toBe(join(root, 'kept/here.json'))
  expect((await run(step, '--out kept/not.json --no-write')).receipt.receiptPath).toBeNull()
  expect(readdirSync(join(root, 'kept'))).toEqual(['here.json'])
  write('nuvro/runs', 'a file where the folder should be')
  await expect(run(step)).rejects.toThrow('EEXIST')
})

test.each([
  [[], [3, 3, 500, false]],
  [
    ['--n', '5', '--n', '0', '--ms', 'abc'],
    [3, 5, 0, false],
  ],
  [
    ['--n', '-2', '--ms', '-1', '--dry', '--ms'],
    [1, 1, 0, true],
  ],
  [
    ['--n', '--dry', '--ms', '', 'else'],
    [3, 3, 500, false],
  ],
])('the arguments %j', (args, expected) => {
  const given = readStepArguments(args, ['--n', '--ms'], '/')
  expect([
    given.count('--n', 3),
    given.runningCount('--n', 3),
    given.pauseMs('--ms', 500),
    given.has('--dry'),
  ]).toEqual(expected)
})

test('a child may print much and speak as it works; one that overruns has no status', async () => {
  const { run, giveStep, installScripts } = stepsAtWork()
  await installScripts()
  giveStep('big', `console.error('working'); console.log(JSON.stringify({ text: 'x'.repeat(2e6) }))`)
  const { receipt, stderr } = await run(
    stepThat(async ({ child, command }) => ({
      printed: (await child('big', [], 60_000, { showsErrors: true })).printed,
      late: await command([process.execPath, '-e', 'setInterval(() => {}, 1000)'], 1),
    })),
    '--no-write',
  )
  expect([receipt.printed.text.length, stderr]).toEqual([2e6, 'working\n'])
  expect(receipt.late).toMatchObject({ ok: false, status: null, errorCode: 'ETIMEDOUT' })
})

test('a run that is stopped lets its child tidy up first', async () => {
  const { run, giveStep, installScripts, root } = stepsAtWork()
  await installScripts()
  giveStep(
    'slow',
    `import { writeFileSync } from 'node:fs'
    process.on('SIGTERM', () => setTimeout(() => process.exit(writeFileSync('tidy', '')), 700))
    setInterval(() => {}, 1000)
    writeFileSync('started', '')`,
  )
  const stop = new AbortController()
  const running = run(
    stepThat(({ child }) => child('slow', [], 60_000)),
    [],
    stop.signal,
  )
  await vi.waitUntil(() => existsSync(join(root, 'started')), 20_000)
  stop.abort(new Error('Stopped.'))
  await expect(running).rejects.toThrow('Stopped.')
  expect(readdirSync(root)).toContain('tidy')
})

const SCHEMA = 'nuvro.feedback_batch_stability.v1'

test.each([
  [{ schema: SCHEMA, receiptPath: 'a.json' }, { schema: SCHEMA, receiptPath: './a.json' }, []],
  [{ schema: SCHEMA }, {}, ['probe receiptPath is required']],
  [{ receiptPath: 'a.json' }, '{"torn', ['probe receipt file is missing or unreadable']],
  [
    { schema: SCHEMA, receiptPath: 'a.json' },
    { schema: 'other', receiptPath: 'b.json' },
    [
      'probe receiptPath must match the generated receipt file',
      `probe schema must be ${SCHEMA}`,
      'probe stdout schema must match the generated receipt file',
    ],
  ],
])('a child that printed %j and wrote %j', async (printed, file, receiptFileBlockers) => {
  const { root, write } = stepsAtWork()
  write('a.json', file)
  const child = { command: '', status: 0, stdout: '', stderr: '', printed }
  expect(await checkChildReceipt(root, 'probe', 'stability', child)).toMatchObject({
    receiptFileBlockers,
    receiptFileVerified: receiptFileBlockers.length === 0,
  })
})
