import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { liveBatch, stepsAtWork } from '../../../../../test/support/batchSteps'
import { BATCH_PRS, DOCUMENTS } from '../../batch'
import { preflightStep } from './preflight'

const OPEN = { state: 'OPEN', baseRefName: 'master', mergeable: 'MERGEABLE', mergeStateStatus: 'HAS_HOOKS' }
const MERGED = { state: 'MERGED', mergeCommit: { oid: 'e1' }, mergedAt: '2026-05-11T08:00:00Z' }
const QUEUE = { total: 3, open: 2, canonicalOpenIds: ['0a1b2c3d', '4e5f6a7b'] }

function fixtureOf(changes: Record<number, object>, feedbackQueue: object = QUEUE) {
  const prs = Object.fromEntries(BATCH_PRS.map(number => [number, { number, ...OPEN, ...changes[number] }]))
  return { backendMasterSha: 'a1', prs, feedbackQueue }
}

test('it reads master, the pull requests and the queue, and the status takes its receipt', async () => {
  const { run, gh, masterSha, status } = liveBatch()
  const { exitStatus, receipt } = await run(preflightStep)
  expect(receipt).toMatchObject({
    blockers: [],
    batchState: 'open-prs',
    backendMasterSha: masterSha(),
    feedbackQueue: { ...QUEUE, resolvedIds: ['8c9d0e1f'] },
  })
  expect(exitStatus).toBe(0)
  expect(gh.calls()[4]?.slice(0, 5)).toEqual(['pr', 'view', '71', '--repo', 'nuvro/backend'])
  expect((await status()).approvalFreshness).toMatchObject({ preflightClean: true })

  gh.answer({ 'pr view': { prints: 'a banner' } })
  await expect(run(preflightStep)).rejects.toThrow('gh pr view 67 printed no JSON object')
})

test('without the programs it holds, and says why; without its papers it fails', async () => {
  const { run, root } = stepsAtWork({ PATH: '/nowhere' })
  const { exitStatus, receipt } = await run(preflightStep)
  expect([exitStatus, receipt.batchState]).toEqual([2, 'pr-state-unavailable'])
  expect(receipt.backendRoot).toContain('FEEDBACK_BATCH_BACKEND_ROOT is not set')
  expect(receipt.blockers).toEqual([
    'backend master SHA unavailable',
    ...BATCH_PRS.map(
      n => `PR #${n} state unavailable: gh pr view failed: error ENOENT; spawn gh ENOENT; no exit status`,
    ),
    expect.stringMatching(/^feedback queue unavailable: nuvro feedback list failed: error ENOENT/),
  ])
  rmSync(join(root, DOCUMENTS.decisionTrace))
  await expect(run(preflightStep)).rejects.toThrow('ENOENT')
})

test.each([
  [
    'all-prs-merged',
    fixtureOf(Object.fromEntries(BATCH_PRS.map(number => [number, MERGED]))),
    [expect.stringMatching(/^PR batch #67-#71 is already merged;/)],
  ],
  [
    'mixed-pr-state',
    fixtureOf({ 68: { state: 'MERGED', baseRefName: 'next' } }),
    [
      'PR #68 targets next, not master',
      'PR #68 is merged but missing merge SHA',
      'PR #68 is merged but missing mergedAt',
      expect.stringContaining('has mixed open/merged state'),
    ],
  ],
  [
    'blocked-pr-state',
    fixtureOf({ 70: { state: 'CLOSED', mergeable: 'UNKNOWN' } }),
    ['PR #70 is not open (CLOSED)'],
  ],
  [
    'open-prs',
    fixtureOf({
      67: { mergeable: 'UNKNOWN', mergeStateStatus: 'UNKNOWN' },
      69: {
        statusCheckRollup: [
          { context: 'lint', state: 'success' },
          { name: 'tests', conclusion: '', status: 'IN_PROGRESS' },
          { name: 'deploy', conclusion: 'SKIPPED', status: 'COMPLETED' },
        ],
      },
    }),
    [
      'PR #67 mergeable is UNKNOWN',
      'PR #67 merge state is UNKNOWN',
      'PR #69 has non-green checks: tests:IN_PROGRESS, deploy:SKIPPED',
    ],
  ],
  [
    'open-prs',
    fixtureOf({}, { total: 4, open: 1, canonicalOpenIds: ['ffffffff'] }),
    [
      'feedback total is 4, expected 3',
      'feedback open count is 1, expected approval packet count 2',
      'feedback queue open-id drift; missing expected ids: 0a1b2c3d, 4e5f6a7b; unexpected open ids: ffffffff; refresh feedback-decision-trace expected_open_feedback_ids before closure',
    ],
  ],
])('held as %s (%#)', async (batchState, fixture, blockers) => {
  const { run, write } = stepsAtWork()
  expect(await run(preflightStep, ['--fixture', write('state.json', fixture)])).toMatchObject({
    exitStatus: 2,
    receipt: {
      mode: 'fixture',
      batchState,
      blockers,
      postMergeProofRequired: batchState === 'all-prs-merged',
    },
  })
})

test.each([
  [
    '`cccccccc`\nexpected_open_feedback_ids:\n  `aaaaaaaa`, bbbbbbbbaaaaaaaa\n`dddddddd`',
    ['aaaaaaaa', 'bbbbbbbb'],
    2,
  ],
  ['`cccccccc`, not dddddddd or `eeeeeeeee`', ['cccccccc'], 1],
  ['No ids.', [], null],
])('the trace %j expects %j', async (trace, expectedCanonicalIds, expectedOpen) => {
  const { run, write } = stepsAtWork()
  write(DOCUMENTS.decisionTrace, trace)
  write(DOCUMENTS.inboxItem, 'No count.')
  const { receipt } = await run(preflightStep, ['--fixture', write('state.json', fixtureOf({}))])
  expect(receipt.expected).toMatchObject({ expectedTotal: 20, expectedOpen, expectedCanonicalIds })
})
