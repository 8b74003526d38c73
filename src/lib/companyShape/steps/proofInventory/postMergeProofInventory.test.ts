import { expect, test } from 'vitest'
import { fakeGh } from '../../../../../test/fakes/gh/fakeGh'
import { stepsAtWork } from '../../../../../test/support/batchSteps'
import type { Fields } from '../../../base/json/fields'
import { normalizeBackendCiEvidence } from './ciEvidence'
import { postMergeProofInventoryStep } from './postMergeProofInventory'

const RUN = { databaseId: 7, workflowName: 'CI', headSha: 'abc', status: 'completed', conclusion: 'success' }
const gate = (conclusion: string) => ({ name: 'Deploy Gate', conclusion })
const ciWith = (run: Fields = {}) => ({ runs: [{ ...RUN, ...run }], workflows: [{ name: 'Release' }] })
const beginning = (...starts: string[]) => starts.map(start => expect.stringMatching(`^${start}`))

function mergedBatch(env?: NodeJS.ProcessEnv) {
  const steps = stepsAtWork(env)
  steps.receipt('preflight', { batchState: 'all-prs-merged', backendMasterSha: 'abc' })
  const inventory = (ci: Fields) =>
    steps.run(postMergeProofInventoryStep, ['--ci-fixture', steps.write('ci.json', ci)])
  return { ...steps, inventory }
}

test('before the merge there is nothing to take stock of', async () => {
  const { run, write } = stepsAtWork()
  expect(await run(postMergeProofInventoryStep, ['--ci-fixture', write('ci.json', {})])).toMatchObject({
    exitStatus: 2,
    receipt: {
      status: 'not-post-merge',
      blockers: ['latest preflight does not show all PRs #67-#71 merged'],
    },
  })
})

test('each proof that arrives uncovers the next gap, until the parent may be closed', async () => {
  const { inventory, receipt } = mergedBatch()
  const failing = ciWith({ conclusion: 'failure' })
  const gaps = async (ci = failing) => (await inventory(ci)).receipt.blockers
  expect(await gaps()).toEqual(beginning('production execution proof', 'backend CI is failing on master abc'))
  receipt('lane-closeout-audit', { executionResult: { complete: true } })
  expect(await gaps()).toEqual(beginning('feedback closure proof'))
  receipt('feedback-closure-approval', { feedbackMutationApproved: true })
  receipt('feedback-mutation-receipt', { status: 'complete' })
  expect(await gaps()).toEqual(beginning('customer proof chain'))
  receipt('customer-proof-report-receipt', { customerFacingAllowed: true })
  receipt('customer-proof-send-approval', { customerSendApproved: true })
  receipt('customer-proof-send-receipt', { customerFacingSendDocumented: true })
  expect(await gaps()).toEqual(beginning('parent closeout proof'))
  receipt('parent-closeout-review', { readyForParentClose: true })
  receipt('parent-completion-audit', { readyForHumanCompletionReview: true })
  expect(await gaps(ciWith({ headSha: 'def' }))).toEqual(beginning('latest backend CI head def differs'))
  expect(await inventory(failing)).toMatchObject({
    exitStatus: 0,
    receipt: { status: 'ready-for-human-parent-close', proofInventory: { laneCloseout: { complete: true } } },
  })
})

test.each([
  ['ci-green', ciWith({ jobs: [gate('success')] }), null, []],
  ['ci-running', ciWith({ status: 'in_progress', conclusion: '' }), null, []],
  ['ci-unavailable', ciWith({ conclusion: null }), null, []],
  ['ci-missing', {}, 'no-standalone-deploy-workflow', ['backend CI run is missing']],
  [
    'deploy-gate-skipped',
    ciWith({ jobs: [gate('skipped')] }),
    'deploy-gate-skipped',
    ['backend Deploy Gate job is skipped'],
  ],
  [
    'ci-failing',
    ciWith({ conclusion: 'failure', jobs: [gate('cancelled')] }),
    null,
    ['backend CI is failing', 'backend Deploy Gate job concluded cancelled'],
  ],
])('CI is %s', (status, found, reason, blockers) => {
  expect(normalizeBackendCiEvidence(found, 'fixture')).toMatchObject({
    status,
    manualProofPath: reason && { reason },
    blockers: beginning(...blockers),
  })
})

test('an unpaid bill on the code host opens the manual path; a host that fails is told as that', async () => {
  const gh = fakeGh()
  const { run } = mergedBatch({ ...gh.env, FEEDBACK_BATCH_BACKEND_REPO: 'nuvro/backend' })
  const readCi = async () => (await run(postMergeProofInventoryStep, '--no-write')).receipt.backendCi
  const jobs = [
    { databaseId: 8, name: 'Compile', conclusion: 'failure' },
    { databaseId: 9, ...gate('skipped') },
  ]
  gh.answer({
    'run list': { prints: [{ databaseId: 6, workflowName: 'Witness Append-Only' }, RUN] },
    'workflow list': { prints: 'CI\tactive\t1\n\nDeploy to all  disabled  2' },
    'run view': { prints: { ...RUN, conclusion: 'failure', jobs } },
    'api /repos/nuvro/backend/check-runs/8/annotations': {
      prints: [{}, { message: 'Payments have failed' }],
    },
  })
  expect(await readCi()).toMatchObject({
    status: 'manual-proof-required',
    githubActions: { status: 'ci-blocked-billing', billingBlocker: { job: 'Compile' } },
    manualProofPath: { reason: 'github-actions-unavailable' },
    latestCheckRun: { databaseId: 6 },
    deployWorkflowCandidates: [{ name: 'Deploy to all', state: 'disabled', id: '2' }],
    commands: beginning(
      'gh run list --repo nuvro/backend --branch master',
      'gh workflow list',
      'gh run view 7',
      'gh api',
    ),
    blockers: [],
    warnings: beginning('GitHub Actions unavailable', 'GitHub Actions Deploy Gate skipped in run 7'),
  })

  gh.answer({ 'run list': { prints: 'Oops' }, 'workflow list': { fails: 'HTTP 502' } })
  expect(await readCi()).toMatchObject({
    status: 'ci-unavailable',
    manualProofPath: { reason: 'no-standalone-deploy-workflow' },
    blockers: [
      expect.stringMatching(
        /status 0 \(failed to parse JSON: .*; gh workflow list .* failed with status 1$/s,
      ),
    ],
  })
})

test.each([
  [{}, 'Manual local verification is current;', []],
  [{ worktreeClean: false, dirtyFiles: ['a.py'] }, 'Focused-path manual local verification', []],
  [{ worktreeClean: false, dirtyFiles: [''] }, 'Ignore GitHub Actions billing', ['dirty worktree']],
  [
    { backendRef: 'old', mutatesFeedback: null },
    'Ignore',
    ['.* backendRef old must match current backend head abc', '.* mutatesFeedback=false'],
  ],
  [{ receiptPath: 'elsewhere.json' }, 'Ignore', ['manual local verification receipt is missing']],
])('a manual verification with %j', async (fields, nextMove, blockers) => {
  const batch = mergedBatch()
  batch.receipt('manual-local-verification', {
    schema: 'nuvro.feedback_batch_manual_local_verification.v1',
    status: 'passed',
    backendRef: 'abc',
    worktreeClean: true,
    externalActionsAllowed: false,
    mutatesFeedback: false,
    sendsCustomerMessage: false,
    ...fields,
  })
  const { receipt } = await batch.inventory({ runs: [RUN] })
  expect(receipt.blockers).toEqual(beginning('production execution proof', ...blockers))
  expect(receipt.nextHumanMove).toMatch(nextMove)
})
