import { expect, test } from 'vitest'
import { batchProject } from '../../../../test/support/companyShape'
import type { Fields } from '../../base/json/fields'
import { buildReviewInboxCurrentHumanAsk } from '../../tasks/review/authority/authorityLines'
import { companyShapeMaintenancePlan } from '../../teamHub/loop/cadence/companyShapePlan'

const [A, B, D] = ['lane-a-scheduler', 'lane-b-transport', 'lane-d-media']
const APPROVAL = `Approve controlled merge/deploy/live canary for ${B} only.`
const NOTE = `Human approval: ${APPROVAL}`
const CAPTURED = {
  laneId: B,
  status: 'ready-for-approved-execution-plan',
  approvalCaptured: true,
  approvalSource: 'human',
  approvalRef: 'task:TRQ-309:v4',
}

test('a lane goes from ready over the approval to its plan, and the inbox and the hub loop follow', async () => {
  const project = batchProject()
  project.lanePacket(D)
  project.lanePacket(B, 179)
  project.receipt('lane-ask-bundle', { laneId: D, humanHoldHandoff: { holdText: 'old words', extra: 1 } })
  const ready = await project.status()
  expect(ready).toMatchObject({
    topBlocker: expect.stringMatching(
      /^human decision ready for lane-b-transport: 2\/5 split lanes are ready/,
    ),
    nextHumanAsk: expect.stringContaining(`${B} only, or hold?`),
    nextSafeCommand: { command: `npm run feedback-batch:lane-packet -- --lane ${B}` },
    latestLanePacket: { laneId: B, currentAskable: true },
    latestLaneAskBundle: {
      currentAskable: false,
      currentDecisionBlocker: ready.nextSafeCommand.reason,
      humanHoldHandoff: { holdText: `Hold controlled merge/deploy/live canary for ${D}.`, extra: 1 },
    },
  })
  expect(buildReviewInboxCurrentHumanAsk({ sourceTask: 'TRQ-309' }, ready)).toContain(
    `approvalNote=nuvro task note TRQ-309 "${NOTE}"`,
  )
  expect(companyShapeMaintenancePlan(ready).reason).toBe('lane proof is already askable')

  project.notes({ content: NOTE, version: 4, created_at: project.now })
  const approved = await project.status()
  expect(approved.nextSafeCommand).toMatchObject({
    label: 'Capture lane approval receipt',
    approvalCapture: { messageVersion: 4 },
  })
  expect(approved.feedbackGate.nextSafeCommand.label).toBe('Refresh feedback gate')
  expect(companyShapeMaintenancePlan(approved).step?.args.slice(0, 4)).toEqual([
    '--lane',
    B,
    '--approval-text',
    APPROVAL,
  ])

  const plan = project.receipt('lane-execution-plan', CAPTURED)
  project.receipt('lane-ask-bundle', { ...CAPTURED, laneExecutionPlanReceipt: plan })
  const command = expect.stringContaining(`lane-execution-result -- --execution-plan ${plan} --merge-receipt`)
  expect(await project.status()).toMatchObject({
    approvalCaptureNextSafeCommand: null,
    latestLaneExecutionPlan: {
      approvalLinkedToLatestAskBundle: true,
      currentAskable: true,
      postProductionExecutionResultCommand: command,
    },
    latestLaneAskBundle: { postProductionExecutionResultCommand: command },
  })

  // The lane's proof expires while the person deploys, and the next bundle can only hold.
  project.lanePacket(B, 400)
  project.lanePacket(D, 400)
  project.receipt('lane-ask-bundle', { laneId: null, status: 'hold-for-refresh', approvalCaptured: false })
  const deploying = await project.status()
  expect(deploying.latestLaneExecutionPlan).toMatchObject({ approvalCaptured: true })
  expect(deploying.nextSafeCommand.label).toBe('Refresh lane ask bundle')
  expect(companyShapeMaintenancePlan(deploying).step).toBeUndefined()
})

const HOLD = { version: 5, content: `Human hold: Hold controlled merge/deploy/live canary for ${B}.` }
const STOP = {
  version: 5,
  content: 'Human stop: Stop controlled merge/deploy/live canary for the current split-lane approval window.',
}

test.each([
  ['nothing', [], 'a1', true],
  ['a later hold', [HOLD], 'a1', false],
  ['a later stop of the whole window', [STOP], 'a1', false],
  ['an earlier hold', [{ ...HOLD, version: 3 }], 'a1', true],
  ['a hold of another lane', [{ ...HOLD, content: HOLD.content.replace(B, D) }], 'a1', true],
  ['a push', [], 'b2', false],
])('after %s, an approval stands or not, captured or not', async (_, more: Fields[], headSha, stands) => {
  const project = batchProject()
  const [seen, now] = ['a1', headSha].map(sha => [{ number: 68, headSha: sha }])
  project.lanePacket(B, 0, { lanePrs: seen, generatedAt: project.ago(60) })
  project.lanePacket(B, 0, { lanePrs: now })
  const notes = [{ version: 4, content: NOTE, created_at: project.now - 30_000 }, ...more]
  project.notes(...notes.toSorted((one, other) => Number(one.version) - Number(other.version)))
  expect((await project.status()).approvalCaptureNextSafeCommand !== null).toBe(stands)

  const laneExecutionPlanReceipt = project.receipt('lane-execution-plan', {
    ...CAPTURED,
    approvedCommits: seen,
  })
  project.receipt('lane-ask-bundle', { ...CAPTURED, laneExecutionPlanReceipt })
  const captured = {
    approvalCaptured: stands,
    postProductionExecutionResultCommand: expect.stringMatching(stands ? /^npm run/ : /^suppressed/),
  }
  expect(await project.status()).toMatchObject({
    latestLaneExecutionPlan: captured,
    latestLaneAskBundle: captured,
  })
})

test.each([
  ['before', -1, true],
  ['after', 1, false],
])('a hold %s an approval that was given on another task', async (_, seconds, stands) => {
  const project = batchProject()
  project.lanePacket(B)
  project.notes({ ...HOLD, created_at: project.now + seconds * 1000 })
  const approval = { ...CAPTURED, approvalRef: 'task:TRQ-310:v2' }
  const laneExecutionPlanReceipt = project.receipt('lane-execution-plan', approval)
  project.receipt('lane-ask-bundle', { ...approval, laneExecutionPlanReceipt })
  expect((await project.status()).latestLaneExecutionPlan?.approvalCaptured).toBe(stands)
})

test.each([
  [180, {}, ['lane preflight receipt expires in 120 seconds; refresh before asking']],
  [300, {}, ['lane preflight receipt is not fresh']],
  [
    0,
    { readiness: {}, freshness: {} },
    ['lane PR state is not clean/mergeable', 'lane local integration proof is not current'],
  ],
])(
  'a packet with a preflight of %i s and %j is held, and its lane is the one to refresh',
  async (age, fields, blockers) => {
    const project = batchProject()
    project.lanePacket(A, 0, { readiness: { state: 'hold-for-refresh', lanePrsReady: true } })
    project.lanePacket(D, age, fields)
    const status = await project.status()
    expect(status.splitLaneReadiness).toMatchObject({
      readyCount: 0,
      lanes: [{ blockers: [] }, {}, {}, { blockers }, {}],
    })
    expect(status.topBlocker).toMatch(/^split-lane proof needs a just-in-time ask-bundle refresh; /)
    expect(status.nextHumanAsk).toContain(`lane-ask-bundle -- --lane ${D} `)
    expect(companyShapeMaintenancePlan(status).step).toMatchObject({ args: expect.arrayContaining([D]) })
  },
)

test('after a bundle that chose no lane, no older packet passes for its choice', async () => {
  const project = batchProject()
  project.lanePacket(D, 400, { generatedAt: project.ago(350) })
  project.lanePacket(A, 400, { generatedAt: project.ago(390) })
  expect((await project.status()).latestLanePacket).toMatchObject({ laneId: D, currentAskable: false })
  project.receipt('lane-ask-bundle', { status: 'hold-for-refresh' })
  expect(await project.status()).toMatchObject({
    latestLanePacket: { laneId: null, staleReceiptLaneId: D, blockers: { length: 2 } },
    latestLaneAskBundle: {
      humanApprovalHandoff: null,
      humanStopHandoff: { stopText: expect.stringContaining('the current split-lane approval window') },
      postProductionCloseoutAuditCommand: expect.stringMatching(
        /^suppressed until .* status hold-for-refresh$/,
      ),
    },
  })
})

const NOW = Date.UTC(2026, 4, 10, 12)

test.each([
  ['exactly ten minutes old', true, [{ content: `${NOTE}\n`, created_at: NOW - 600_000 }]],
  ['a moment older', false, [{ content: NOTE, created_at: NOW - 600_001 }]],
  ['dated in seconds', true, [{ content: NOTE, timestamp: NOW / 1000 }]],
  ['dated in words', false, [{ content: NOTE, created_at: new Date(NOW).toISOString() }]],
  ['dated beyond the calendar', false, [{ content: NOTE, created_at: 1e18 }]],
  ['followed by an undated one', false, [{ content: NOTE, created_at: NOW }, { content: NOTE }]],
  ['in lower case', false, [{ content: NOTE.toLowerCase(), created_at: NOW }]],
  ['for another lane', false, [{ content: NOTE.replace(B, D), created_at: NOW }]],
])('an approval note %s counts: %s', async (_, counts, notes) => {
  const project = batchProject(undefined, NOW)
  project.lanePacket(B)
  project.notes(...notes)
  expect((await project.status()).approvalCaptureNextSafeCommand !== null).toBe(counts)
})

test.each([
  [{ laneExecutionPlanReceipt: 'another.json' }, []],
  [{ approvalCaptured: false }, []],
  [{ approvalSource: 'agent' }, ['missing explicit human approval source']],
  [{ approvalRef: 'latest-human-approval' }, ['missing approval reference']],
])('a captured approval is not believed when the bundle has %j', async (fields, doubts) => {
  const project = batchProject()
  project.lanePacket(B)
  project.notes({ content: NOTE, created_at: project.now })
  const laneExecutionPlanReceipt = project.receipt('lane-execution-plan', CAPTURED)
  project.receipt('lane-ask-bundle', { ...CAPTURED, laneExecutionPlanReceipt, ...fields })
  expect(await project.status()).toMatchObject({
    nextSafeCommand: { label: 'Capture lane approval receipt' },
    latestLaneExecutionPlan: {
      status: 'needs-human-approval',
      approvalCaptured: false,
      blockers: ['is not linked', ...doubts].map(words => expect.stringContaining(words)),
    },
  })
})

test('summaries reach into their receipts, keep 0 and false, and survive fields of the wrong kind', async () => {
  const project = batchProject()
  project.receipt('gate-refresh', {
    latest: { topBlocker: 'x' },
    steps: [{ status: 2, preflightClean: false }, null],
  })
  project.receipt('approval-handoff', {
    approvalFreshness: { preflightFreshness: { ageSeconds: 0 }, latestPreflight: { receiptPath: 'p' } },
  })
  project.receipt('refresh-lanes', {
    blockers: 'none',
    laneIntegrations: [{ status: 0, integrationStatus: 'clean' }],
  })
  expect(await project.status()).toMatchObject({
    feedbackGate: {
      gateRefresh: {
        topBlocker: 'x',
        steps: [
          { status: 2, preflightClean: false },
          { status: null, ok: false },
        ],
      },
      approvalHandoff: {
        preflightFreshness: { ageSeconds: 0 },
        latestPreflightReceipt: 'p',
        integrationFreshness: null,
      },
    },
    latestLaneRefresh: { blockers: [], laneIntegrations: [{ status: 'clean', commandStatus: 0 }] },
  })
})
