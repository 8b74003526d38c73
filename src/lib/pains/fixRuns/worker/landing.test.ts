import { execFileSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fixWorkerAtWork, type Meddling } from '../../../../../test/support/fixWorkerAtWork'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { GATE_PATH, type Job, regressionPathOf } from '../job'

test('exactly the reviewed commit lands, and the own checkout is left alone', async () => {
  const { work, jobFor, origin, project, claude, nuvro, env } = await fixWorkerAtWork()
  project.write({ 'draft.md': 'mine' })
  const before = project.run('rev-parse', 'HEAD')
  const { outcome, reports } = await work(jobFor('--to nobody: the kettle is cold'))

  const commit = origin.run('rev-parse', 'main')
  expect(outcome).toMatchObject({ stage: 'merged', commit })
  expect(reports.map(({ stage }) => stage).join(' ')).toBe(
    'building verifying reviewing verifying reviewing landing merged',
  )
  const evidence = JSON.parse(claude.calls()[0]!.message!.split('\n\n').at(-1)!)
  expect(evidence).toMatchObject({
    snapshot: { head: commit, proofFiles: [{ path: GATE_PATH }, { ref: '#/files/1' }] },
    verification: { baselineProof: { commit: before, exitCode: 1 } },
  })
  expect(nuvro.calls()[1]!.args.slice(2, 5)).toEqual([
    'to nobody: the kettle is cold',
    '--to',
    'dozadur-irerod',
  ])
  expect([project.run('rev-parse', 'HEAD'), project.run('status', '--short')]).toEqual([
    before,
    '?? draft.md',
  ])
  expect(readdirSync(env.TMPDIR).filter(name => /baseline|judge/.test(name))).toEqual([])
})

const amend = (file: string, text: string) => (checkout: string) => {
  writeFileSync(join(checkout, file), text)
  execFileSync('git', ['commit', '-am', 'More'], { cwd: checkout })
}
const readyRow = (result: Fields) => recordOf(listOf(result.ready)[0])

test.each<[string, (job: Job, moveMain: () => void) => Meddling, string, string?]>([
  [
    'a changed gate',
    () => ({ built: amend(GATE_PATH, '') }),
    'changed the trusted desktop verification gate',
  ],
  [
    'a regression that proves nothing',
    ({ runId }) => ({ built: amend(regressionPathOf(runId), '') }),
    'also passes on the unchanged baseline',
  ],
  [
    'a regression that fails for its setup',
    ({ runId }) => ({ built: amend(regressionPathOf(runId), "import 'kettle'") }),
    'missing setup or isolation',
  ],
  [
    'a review by the builder',
    () => ({
      flown: result => Object.assign(recordOf(readyRow(result).validator_result), { engine: 'codex' }),
    }),
    'lacks a matching independent review',
  ],
  [
    'a file added after the review',
    () => ({ flown: result => writeFileSync(`${readyRow(result).worktree}/extra`, '') }),
    'drifted from the exact reviewed tree',
  ],
  ['main moved after the review', (_, moveMain) => ({ flown: moveMain }), 'Main changed during this fix.'],
  [
    'a stop just before the push',
    ({ jobFile }) => ({ at: ({ stage }) => stage === 'landing' && writeFileSync(`${jobFile}.stop`, '') }),
    'Stopped before landing.',
    'stopped',
  ],
])('nothing lands with %s', async (_, meddle, words, stage = 'blocked') => {
  const { work, jobFor, origin, moveMain, nuvro } = await fixWorkerAtWork()
  // The faster pair of engines.
  const jobs = [
    { job: 'build', runs: { engine: 'codex', model: 'a' }, now_runs: { engine: 'grok', model: 'b' } },
    { job: 'review', engine: 'cursor', model: 'c' },
  ]
  nuvro.answer({ 'engine roster': { prints: { jobs } } })
  const job = jobFor('the kettle is cold')
  const { reports } = await work(job, meddle(job, moveMain))
  expect(reports[0]).toMatchObject({ buildEngine: 'grok · b', reviewEngine: 'cursor · c' })
  expect(reports.at(-1)).toEqual({ stage, message: expect.stringContaining(words) })
  expect(origin.run('log', '--format=%s', 'main')).not.toContain('Fix')
})

test('a push that the remote refuses is never told as landed', async () => {
  const { work, jobFor, origin } = await fixWorkerAtWork()
  writeFileSync(join(origin.path, 'refs/heads/main.lock'), '')
  const { outcome } = await work(jobFor('the kettle is cold', { target: 'project' }))
  expect(outcome).toMatchObject({
    stage: 'blocked',
    error: expect.stringMatching(/^Landing could not be fully confirmed.*Compare-and-swap/),
  })
})
