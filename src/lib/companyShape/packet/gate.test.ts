import { copyFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { type BatchProject, batchProject } from '../../../../test/support/companyShape'
import { DOCUMENTS } from '../batch'
import { approvalRefreshEvidenceKinds } from './refreshEvidence'

const [A, B, C] = ['a', 'b', 'c'].map(digit => digit.repeat(40)) as [string, string, string]

const preflights = (project: BatchProject, oldestFirst: (string | null)[], fields = {}) => {
  for (const backendMasterSha of oldestFirst)
    project.receipt('preflight', { backendMasterSha, preflightClean: true, ...fields })
}

test('an empty project is held, and nothing in it counts as proof', async () => {
  const status = await batchProject().status()
  expect(status).toMatchObject({
    verdict: 'not-ready-for-release',
    topBlocker: expect.stringMatching(/^latest feedback preflight receipt expired;/),
    nextHumanAsk: expect.stringMatching(
      /^```text\nHold .*\n\n.* is unknown, .* based on unknown\.\n.*\n```$/,
    ),
    nextSafeCommand: { command: 'npm run feedback-batch:gate-refresh', safeToAct: false },
    activeTask: null,
    approvalFreshness: { blockerKind: 'stale-preflight-receipt', preflightFreshness: { status: 'missing' } },
    backendMasterChurn: { status: 'unknown' },
    splitLaneDecision: { state: 'hold-for-refresh', nextSafeCommand: null },
    latestLanePacket: null,
    missionAudit: {
      completeCount: 2,
      totalCount: 8,
      primaryGap: expect.stringMatching(/^human-decision-surface: /),
    },
  })
  expect(status.artifacts.map(({ exists }) => exists)).toEqual(Array(11).fill(false))
})

describe('the newest preflight', () => {
  test.each([
    [299.5, { status: 'fresh', ageSeconds: 299, remainingSeconds: 1 }],
    [300, { status: 'expired', remainingSeconds: 0 }],
    [-60, { status: 'fresh', ageSeconds: 0, remainingSeconds: 360 }],
    ['yesterday', { status: 'expired', ageSeconds: null, expiresAt: null, remainingSeconds: 0 }],
  ])('of age %s', async (age, freshness) => {
    const project = batchProject()
    project.receipt('preflight', { generatedAt: typeof age === 'number' ? project.ago(age) : age })
    expect((await project.status()).approvalFreshness.preflightFreshness).toMatchObject(freshness)
  })

  test('is the last written that names itself; copies, dry runs and torn files are passed over', async () => {
    const project = batchProject()
    const older = project.receipt('preflight', { backendMasterSha: A })
    const receiptPath = 'nuvro/runs/feedback-batch-preflight-0.json'
    project.write(receiptPath, { receiptPath, backendMasterSha: B })
    project.receipt('preflight', { receiptPath: null, backendMasterSha: C })
    project.write('nuvro/runs/feedback-batch-preflight-torn.json', '{"receiptPath":')
    copyFileSync(older, older.replace('.json', '-copy.json'))
    expect((await project.status()).backendMasterChurn).toMatchObject({
      receiptCount: 2,
      distinctMasterShas: [B, A],
    })
  })
})

const UNKNOWN = ['PR #68 mergeable is UNKNOWN', 'PR #68 merge state is unknown']
const drift = { content: 'final just-in-time gate for #67 failed closed because backend master moved' }

interface Case {
  name: string
  /** The local integration is based on A. */
  lay(project: BatchProject): unknown
  blocker: string
  ask: string | null
  reason: string
  askable?: true
}

test.each<Case>([
  {
    name: 'clean and current, whatever an old probe said',
    lay(project) {
      preflights(project, [A])
      project.receipt('stability', { generatedAt: project.ago(60), matchesLatestPreflight: false })
    },
    blocker: 'and read-only/live canaries',
    ask: 'for PRs #67-#71, or hold?',
    reason: 'The packet is askable now',
    askable: true,
  },
  {
    name: 'only mergeability is unknown',
    lay: project => preflights(project, [A], { preflightClean: false, blockers: UNKNOWN }),
    blocker: 'GitHub mergeability remains UNKNOWN',
    ask: 'or hold until GitHub reports clean mergeability?',
    reason: 'The packet is askable now',
    askable: true,
  },
  {
    name: 'a hard blocker',
    lay: project =>
      preflights(project, [A], { preflightClean: false, blockers: ['PR #70 is closed', ...UNKNOWN] }),
    blocker: 'fresh preflight blocked: PR #70 is closed',
    ask: null,
    reason: 'Refresh the read-only preflight',
  },
  {
    name: 'the preflight has expired',
    lay: project => preflights(project, [A], { generatedAt: project.ago(301) }),
    blocker: 'latest feedback preflight receipt expired',
    ask: 'is 301 seconds old and only valid for 300 seconds',
    reason: 'The latest preflight receipt expired',
  },
  {
    name: 'master has moved past the preflight',
    lay(project) {
      preflights(project, [A])
      project.receipt('stability', { matchesLatestPreflight: false, latestSampleSha: B })
    },
    blocker: `sample ${B} does not match latest preflight unknown`,
    ask: `Latest backend master sample is ${B}`,
    reason: 'sample moved past the latest preflight',
    askable: true,
  },
  {
    name: 'a new master, seen once',
    lay: project => preflights(project, [B, A, B]),
    blocker: `latest backend master ${B} has only 1 recent preflight receipt`,
    ask: 'until the latest backend master repeats',
    reason: 'appeared in only one recent preflight',
  },
  {
    name: 'a new master, seen once, and an old probe',
    lay(project) {
      preflights(project, [A, B])
      project.receipt('stability', { generatedAt: project.ago(60), readyToRefreshIntegration: true })
    },
    blocker: 'backend master stability receipt expired',
    ask: 'stability receipt is 60 seconds old and only valid for 60 seconds',
    reason: 'The stability receipt expired',
  },
  {
    name: 'a new master, seen twice',
    lay(project) {
      preflights(project, [A, B, null, B])
      project.notes(drift)
    },
    blocker: `backend master is moving across recent preflights; latest master ${B}`,
    ask: `is ${B}, but the integration report is based on ${A}`,
    reason: 'Local integration proof is stale',
  },
  {
    name: 'a new master that holds still',
    lay(project) {
      preflights(project, [A, B, B])
      project.receipt('stability', { generatedAt: project.ago(59), readyToRefreshIntegration: true })
    },
    blocker: `refresh local integration against stable backend master ${B}`,
    ask: 'until local integration is refreshed',
    reason: 'Local integration proof is stale',
  },
  {
    name: 'master keeps outrunning the proof',
    lay(project) {
      preflights(project, [A, B, C])
      project.notes(drift, drift)
    },
    blocker:
      'at the final gate 2 times because backend master kept moving; next human-controlled move is set',
    ask: 'until the latest backend master repeats',
    reason: 'appeared in only one recent preflight',
  },
])('the gate: $name', async ({ lay, blocker, ask, reason, askable = false }) => {
  const project = batchProject()
  project.integratedOn(A)
  lay(project)
  expect(await project.status()).toMatchObject({
    topBlocker: expect.stringContaining(blocker),
    nextHumanAsk: ask && expect.stringContaining(ask),
    nextSafeCommand: { reason: expect.stringContaining(reason) },
    approvalFreshness: { safeToAskHumanApproval: askable, safeToAct: false },
  })
})

test('once all is merged nobody is asked to approve, even for a lane that looks ready', async () => {
  const project = batchProject()
  const prs = [67, 68, 69, 70, 71].map(number => ({ number, state: 'MERGED', mergeSha: A, mergedAt: 'then' }))
  project.receipt('preflight', { prs: prs.slice(1) })
  expect((await project.status()).postMergeState.allPrsMerged).toBe(false)

  project.receipt('preflight', { prs })
  project.lanePacket('lane-a-scheduler')
  const inventory = project.receipt('post-merge-proof-inventory', {
    blockers: ['deploy receipt is missing', 'backend Deploy Gate job is skipped'],
    backendCi: { billingBlocker: { message: 'Payment failed' }, manualProofPath: { accepted: true } },
  })
  const status = await project.status()
  expect(status).toMatchObject({
    topBlocker: expect.stringMatching(/^backend PRs .*; latest blocker: backend Deploy Gate job is skipped$/),
    nextHumanAsk: expect.stringMatching(
      /Do not ask for merge.*Manual proof command: npm .*\nActions warning: Payment failed\n\nNext/s,
    ),
    nextSafeCommand: { command: 'npm run feedback-batch:post-merge-proof-inventory' },
    currentLaneDecisionHandoff: null,
    approvalFreshness: {
      lastRecordedRefresh: { version: null, content: expect.stringContaining(inventory) },
    },
  })
  const [, , lane, production] = status.missionAudit.items
  expect(lane?.done).toBe(true)
  expect(production?.missing).not.toContain('merge receipt')
})

test.each([
  ['Rechecked PR #67 through PR71.', ['full-batch preflight evidence']],
  ['Rechecked PR #67\nand PR #71.', []],
  ['\n  plan: rerun the preflight against backend master', []],
  ['blockerSummary: not fresh, safeToAct=false', ['split-lane blocker summary evidence']],
  ['Already merged; see the receipt.', []],
  [
    'Already merged; no deploy receipt. Preflight UNKNOWN.',
    ['gate refresh/preflight/stability evidence', 'post-merge proof inventory evidence'],
  ],
])('the note %j is evidence of %j', (note, kinds) => {
  expect(approvalRefreshEvidenceKinds(note)).toEqual(kinds)
})

test('documents, inbox and task give the checklists, the waiting decision and the last refresh', async () => {
  const project = batchProject()
  const { write } = project
  const loop = '### Loop 1\n**Owner:** **Verifier:** **Human gate:** **Receipt path:** **Stop rule:**\n'
  const item = (id: string, task: string) =>
    write(
      `nuvro/features/review-inbox/items/${id}.md`,
      `> id: ${id}\n> status: needs-human\n> source_task: ${task}\n## User-Facing Ask\nAsk of ${id}`,
    )
  write(
    DOCUMENTS.fundraise,
    [
      '> status: draft\n> Status: waiting\n> Source tasks: TRQ-309\n## Fundraise Trigger',
      '- [x] ticked\n- [ ] The REVIEW INBOX can show what needs approval\n### Later',
      '* [] next 2-3 customer loops have named owners and verifiers\n1. [ ] decision traces filled',
      '## Other\n- [ ] elsewhere',
    ].join('\r\n'),
  )
  write(DOCUMENTS.loopQueue, loop.repeat(3))
  write(DOCUMENTS.proofChain, '## Missing Before Market Claim\n- a paying customer\n-no bullet')
  item('a', 'TRQ-1')
  item('b', 'TRQ-309')
  project.integratedOn(A)
  preflights(project, [A], { preflightClean: false })
  const evidence = `preflight of backend master ${'x'.repeat(600)}\n\nend`
  project.notes(
    ...[evidence, evidence, 'Plan: preflight of backend master', 'Thanks'].map((content, version) => ({
      content,
      version,
    })),
  )

  const status = await project.status()
  expect(status.readinessChecklist).toEqual([
    { label: 'The REVIEW INBOX can show what needs approval', done: false },
    { label: 'next 2-3 customer loops have named owners and verifiers', done: true },
    { label: '1. [ ] decision traces filled', done: false },
  ])
  expect(status.artifacts[1]).toMatchObject({ exists: true, status: 'waiting', sourceTask: 'TRQ-309' })
  expect(status.proofAssets[2]?.missing).toEqual(['a paying customer'])
  expect(status.nextHumanAsk).toBe('Ask of b')
  expect(status.activeTask?.latestMessages.map(({ version }) => version)).toEqual([1, 2, 3])
  expect(status.approvalFreshness.lastRecordedRefresh).toMatchObject({
    version: 1,
    content: expect.stringMatching(/^\[gate refresh.*\] .{300}\.\.\. x{176} end$/),
  })

  write('scripts/test-review-inbox-team-hub.ts', '')
  write(DOCUMENTS.loopQueue, loop.repeat(3) + loop.replace('**Verifier:**', ''))
  expect((await project.status()).readinessChecklist.map(({ done }) => done)).toEqual([true, false, false])
})
