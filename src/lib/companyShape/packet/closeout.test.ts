import { expect, test } from 'vitest'
import { batchProject } from '../../../../test/support/companyShape'

const laneId = 'lane-a-scheduler'
const REPORT = {
  laneId,
  status: 'ready-for-human-send-approval',
  humanSendApprovalRequired: true,
  customerFacingAllowed: false,
  safeToAct: false,
  externalActionsAllowed: false,
}
const suppressed = expect.stringMatching(/^suppressed until /)

test('the gates after production open one by one', async () => {
  const { receipt, status } = batchProject()
  const before = await status()
  expect(before).toMatchObject({
    latestLaneCloseoutAudit: null,
    latestCustomerProofSendReceipt: {
      status: 'missing-customer-proof-send-receipt',
      blockers: ['customer proof send receipt is missing'],
      recipients: [],
      safeToAct: false,
    },
    latestCustomerProofReportReceipt: {
      humanSendApprovalRequired: true,
      customerProofSendApprovalHandoff: { approvalText: null },
    },
    latestParentCompletionAudit: {
      taskId: 'TRQ-309',
      blockers: ['parent completion audit receipt is missing'],
    },
    customerProofSendApprovalHandoff: {
      approvalNoteCommand: suppressed,
      nextCommandAfterTaskNote: suppressed,
    },
    customerProofSendReceiptHandoff: { command: suppressed },
    parentCloseoutReviewHandoff: { command: null, blockers: { length: 4 } },
    parentCompletionAuditHandoff: { command: null, blockers: ['parent closeout review receipt is missing'] },
  })
  expect(before.latestCustomerProofSendReceipt).not.toHaveProperty('sendEvidence')
  expect(before.missionAudit.items[5]?.evidence).toEqual([])

  receipt('lane-closeout-audit', {
    laneId,
    status: 'ready-for-feedback-closure-approval',
    executionResult: { complete: 'yes' },
  })
  expect((await status()).latestLaneCloseoutAudit).toMatchObject({
    executionResultComplete: true,
    executionResult: { complete: null },
    feedbackClosureApprovalHandoff: {
      approvalNoteCommand:
        'nuvro task note TRQ-309 "Human feedback closure approval: Approve feedback mutation for lane-a-scheduler only."',
    },
  })

  receipt('feedback-closure-approval', { status: 'approved', feedbackMutationApproved: true })
  receipt('feedback-mutation-receipt', { status: 'complete' })
  const audit = receipt('lane-closeout-audit', {
    laneId,
    status: 'ready-for-parent-close',
    safeToCloseParent: true,
  })
  const report = receipt('customer-proof-report-receipt', REPORT)
  const approval = receipt('customer-proof-send-approval', {
    status: 'approved',
    customerSendApproved: true,
    approvalRef: 'a',
  })
  receipt('customer-proof-send-receipt', { laneId: 'lane-d-media', status: 'failed', approvalRef: 'b' })
  expect(await status()).toMatchObject({
    latestLaneCloseoutAudit: { feedbackClosureApprovalHandoff: { approvalNoteCommand: suppressed } },
    customerProofSendReceiptHandoff: { command: expect.stringContaining(`--send-approval ${approval} `) },
    parentCloseoutReviewHandoff: {
      command: null,
      laneId: null,
      blockers: [
        'customer proof send receipt is not complete',
        'parent closeout review inputs have mismatched lanes: lane-a-scheduler, lane-d-media',
        'parent closeout review inputs have mismatched customer send approval refs',
      ],
    },
  })

  const send = receipt('customer-proof-send-receipt', {
    laneId,
    status: 'complete',
    customerFacingSendDocumented: true,
  })
  const REVIEW = { status: 'ready-for-human-parent-close', readyForParentClose: true }
  receipt('parent-closeout-review', { ...REVIEW, marksTaskComplete: true })
  expect(await status()).toMatchObject({
    parentCloseoutReviewHandoff: {
      command: `npm run feedback-batch:parent-closeout-review -- --closeout-audit ${audit} --report-receipt ${report} --send-approval ${approval} --send-receipt ${send}`,
    },
    parentCompletionAuditHandoff: {
      blockers: ['parent closeout review must preserve marksTaskComplete=false'],
    },
  })

  const review = receipt('parent-closeout-review', REVIEW)
  receipt('parent-completion-audit', { readyForHumanCompletionReview: true })
  receipt('customer-proof-report-receipt', { ...REPORT, customerFacingAllowed: true })
  const after = await status()
  expect(after.parentCompletionAuditHandoff.command).toContain(`--parent-review ${review}`)
  expect(after.missionAudit.items.filter(({ done }) => !done).map(({ id }) => id)).toEqual([
    'human-decision-surface',
    'current-lane-proof',
  ])
})

test.each([
  ['nothing', true, true],
  ['customerFacingAllowed', false, true],
  ['humanSendApprovalRequired', true, false],
])(
  'a report that leaves out %s is askable as written: %s, as summarised: %s',
  async (flag, asWritten, asSummarised) => {
    const { receipt, status } = batchProject()
    receipt('customer-proof-report-receipt', { ...REPORT, [flag]: undefined })
    expect(await status()).toMatchObject({
      latestCustomerProofReportReceipt: {
        customerProofSendApprovalHandoff: { isReadyForCustomerProofSendApproval: asWritten },
      },
      customerProofSendApprovalHandoff: { isReadyForCustomerProofSendApproval: asSummarised },
    })
  },
)
