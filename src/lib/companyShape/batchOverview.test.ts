import { expect, test } from 'vitest'
import { batchProject } from '../../../test/support/companyShape'
import { batchOverview, hasBatch } from './batchOverview'
import { buildLaneHumanStopHandoff, laneApprovalNoteText } from './handoffs/laneHandoffs'

test('the overview follows a batch from its first receipt to its merge', async () => {
  const { status, receipt, lanePacket, notes, now } = batchProject()
  expect(hasBatch(await status())).toBe(false)
  receipt('preflight', { backendMasterSha: 'a1' })
  expect(hasBatch(await status())).toBe(true)

  lanePacket('lane-a-scheduler', 400)
  lanePacket('lane-b-transport')
  lanePacket('lane-c-business-stripe', 400, { readiness: { state: 'hold-for-lane-pr-state' } })
  const waiting = batchOverview(await status())
  expect(waiting).toMatchObject({
    progress: '1 of 5 lanes ready',
    headline: 'Approve controlled merge/deploy/live canary for lane-b-transport only, or hold?',
  })
  expect(waiting.lanes.slice(0, 4).map(({ state }) => state)).toEqual([
    'Proof too old',
    'Ready',
    'Pull request not clean',
    'No proof yet',
  ])
  expect(waiting.answers.map(({ label, command }) => [label, command.match(/"Human (\w+)/)?.[1]])).toEqual([
    ['Approve', 'approval'],
    ['Hold', 'hold'],
    ['Stop', 'stop'],
  ])

  const lane = { laneId: 'lane-b-transport' }
  notes({ content: laneApprovalNoteText(lane.laneId), created_at: now })
  expect(batchOverview(await status())).toMatchObject({
    headline: 'You approved lane-b-transport.',
    answers: [],
    next: { label: 'Capture lane approval receipt' },
  })
  const approval = {
    ...lane,
    status: 'ready-for-approved-execution-plan',
    approvalCaptured: true,
    approvalSource: 'human',
    approvalRef: 'task:TRQ-309:v1',
  }
  const laneExecutionPlanReceipt = receipt('lane-execution-plan', approval)
  receipt('lane-ask-bundle', { ...approval, laneExecutionPlanReceipt })
  expect(batchOverview(await status()).headline).toBe('lane-b-transport is approved.')

  lanePacket('lane-b-transport', 400)
  expect(batchOverview(await status()).headline).toBe('lane-b-transport is approved.')
  notes(
    { version: 1, content: laneApprovalNoteText(lane.laneId), created_at: now },
    { version: 2, content: buildLaneHumanStopHandoff(lane.laneId).stopNoteText, created_at: now },
  )
  expect(batchOverview(await status())).toMatchObject({
    headline: 'Nothing can be decided yet.',
    detail: expect.stringMatching(/^Latest backend master a1 has only 1 recent preflight/),
    answers: [],
  })

  // The lane's packet is still fresh, but must not appear as a question.
  receipt('preflight', { batchState: 'all-prs-merged' })
  expect(batchOverview(await status())).toMatchObject({
    progress: 'Merged',
    headline: 'All pull requests are merged.',
    detail: expect.stringMatching(/^Backend PRs #67-#71 are already merged/),
    lanes: [],
    next: { command: 'npm run feedback-batch:post-merge-proof-inventory' },
  })
})
