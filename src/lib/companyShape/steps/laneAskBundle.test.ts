import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { stepsAtWork } from '../../../../test/support/batchSteps'
import { laneAskBundleStep } from './laneAskBundle'

const READY = {
  status: 'ready-for-human-decision',
  lanePackets: [
    { laneId: 'lane-a-scheduler', receiptPath: 'a.json' },
    { laneId: 'lane-d-media', receiptPath: 'd.json', safeToAskHumanApproval: true },
  ],
}
const PLAN = { status: 'needs-human-approval', postProductionCloseoutAuditCommand: 'audit it' }

function simulate(refresh: unknown, plan: unknown, ...args: string[]) {
  const { run, write } = stepsAtWork()
  const fixtures = [
    '--fixture-refresh',
    write('refresh.json', refresh),
    '--fixture-execution-plan',
    write('plan.json', plan),
  ]
  return run(laneAskBundleStep, [...fixtures, '--no-write', ...args])
}

test('the first askable lane is put to the person, and the commands after production wait for the approval', async () => {
  expect(await simulate(READY, PLAN)).toMatchObject({
    exitStatus: 0,
    receipt: {
      status: 'ready-for-human-approval',
      humanAsk: 'Approve controlled merge/deploy/live canary for lane-d-media only, or hold?',
      lanePacketReceipt: 'd.json',
      steps: [
        { label: 'refresh-lanes', ok: true },
        { label: 'lane-execution-plan', status: 0 },
      ],
      postProductionCloseoutAuditCommand: expect.stringMatching(
        /^suppressed .* current status ready-for-human-approval$/,
      ),
    },
  })
  const approved = { ...PLAN, status: 'ready-for-approved-execution-plan', approvalCaptured: true }
  expect((await simulate(READY, approved)).receipt).toMatchObject({
    status: approved.status,
    postProductionCommandsReady: true,
    postProductionCloseoutAuditCommand: 'audit it',
    postProductionExecutionResultCommand: null,
  })
})

test.each([
  [['unknown lane nope'], READY, PLAN, ['--lane', 'nope'], 0],
  [
    ['lane refresh is hold-for-refresh', 'drift'],
    { status: 'hold-for-refresh', blockers: ['drift'] },
    PLAN,
    [],
    1,
  ],
  [['no askable split lane found after refresh'], { ...READY, lanePackets: [] }, PLAN, [], 1],
  [['lane execution plan is not readable'], READY, '{', [], 2],
])('it holds with %j', async (blockers, refresh, plan, args, stepCount) => {
  const { exitStatus, receipt } = await simulate(refresh, plan, ...args)
  expect([exitStatus, receipt.blockers, receipt.steps.length]).toEqual([2, blockers, stepCount])
  expect(receipt).toMatchObject({ status: 'hold-for-refresh', safeToAskHumanApproval: false })
})

test('without fixtures, --no-write runs nothing and still tells how to hold', async () => {
  const { run, root } = stepsAtWork()
  expect((await run(laneAskBundleStep, '--no-write')).receipt).toMatchObject({
    blockers: [expect.stringMatching(/^live --no-write mode does not run child receipt writers; /)],
    humanApprovalHandoff: null,
    humanHoldHandoff: { holdText: expect.stringContaining('the current split-lane approval window') },
  })
  expect(existsSync(join(root, 'nuvro/runs'))).toBe(false)
})

test('a child is believed only as far as its receipt file goes', async () => {
  const { run, write, giveStep } = stepsAtWork({ TEAM_HUB_RECEIPT_ONLY: '1' })
  const receiptPath = write('copy.json', {
    ...READY,
    schema: 'nuvro.feedback_batch_refresh_lanes.v1',
    receiptPath: 'original.json',
  })
  giveStep('refresh-lanes', `console.log(JSON.stringify(${JSON.stringify({ receiptPath })}))`)
  const { receipt } = await run(laneAskBundleStep, '--attempts 0 --interval-ms soon')
  expect(receipt.blockers).toEqual(['lane refresh receiptPath must match the generated receipt file'])
  expect(receipt.steps[0].command).toMatch(/ --attempts 3 --interval-ms 0 --no-report$/)

  giveStep('refresh-lanes', 'process.kill(process.pid)')
  expect((await run(laneAskBundleStep)).receipt.blockers).toEqual([
    'lane refresh receiptPath is required',
    'lane refresh is not readable',
  ])
})
