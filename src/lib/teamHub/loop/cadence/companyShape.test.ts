import { expect, test } from 'vitest'
import { teamLoopAtWork } from '../../../../../test/support/teamLoopAtWork'
import { runCompanyShapeMaintenance } from './companyShapeMaintenance'
import { companyShapeMaintenancePlan } from './companyShapePlan'

const PACKET = 'npm run feedback-batch:lane-packet'
const TEXT = 'Approve controlled merge/deploy/live canary for lane-a only.'
const approval = (source = 'human') =>
  `--approval-text "${TEXT}" --approval-source '${source}' --approval-ref latest-human-approval`
const ASK = 'npm run feedback-batch:lane-ask-bundle --'

test.each([
  [`${PACKET} -- --lane lane-a --no-report`, ['--lane', 'lane-a', '--no-report']],
  [`${ASK} --lane lane-a ${approval()}`, expect.arrayContaining([TEXT, 'human', '--no-report'])],
  [`${PACKET} --lane lane-a`, undefined],
  [`${PACKET} -- --lane ../a`, undefined],
  [`${PACKET} -- --apply`, undefined],
  [`${PACKET} -- --lane "lane-a`, undefined],
  [`${PACKET} -- --attempts "$N"`, undefined],
  [`${PACKET} -- --lane lane-a ${approval()}`, undefined],
  [`${ASK} --lane lane-b ${approval()}`, undefined],
  [`${ASK} --lane lane-b --lane lane-a ${approval()}`, undefined],
  [`${ASK} --lane lane-a ${approval('agent')}`, undefined],
  ['npm run feedback-batch:lane-integrate', undefined],
])('the arguments with which %s is run', (command, args) => {
  expect(companyShapeMaintenancePlan({ nextSafeCommand: { command } }).step?.args).toEqual(args)
})

test.each([
  [{}, 'no company-shape next safe command'],
  [
    { nextSafeCommand: { command: PACKET, externalActionsAllowed: true } },
    'company-shape command is not read-only',
  ],
  [
    { splitLaneDecision: { nextSafeCommand: { command: PACKET }, state: 'ready-for-human-decision' } },
    'lane proof is already askable',
  ],
])('nothing is run for %j', (packet, reason) => {
  const plan = companyShapeMaintenancePlan(packet)
  expect([plan.reason, plan.step]).toEqual([reason, undefined])
})

const held = (minutes: number) => ({ lock: { startedAt: new Date(Date.now() - minutes * 60_000) } })
const HOLD = 'console.log(`{"externalActionsAllowed":false,"safeToAct":false}`); process.exitCode = 2'

test.each([
  ['it runs', {}, { ok: true, executed: true, summary: { receiptOnly: '1' } }],
  ['it is a dry run', { execute: false }, { ok: true, executed: false }],
  ['another run holds the lock', held(10), { ok: true, reason: 'company-shape maintenance already running' }],
  ['the lock is stale', held(31), { executed: true }],
  ['the proof is not ready', { step: HOLD }, { ok: true, blocked: true }],
  ['the step fails', { step: 'process.exitCode = 2' }, { ok: false, blocked: false }],
  ['the status is no JSON', { status: 'Oops' }, { ok: false, reason: 'company-shape status failed' }],
])(
  'maintenance when %s',
  async (_, given: { execute?: boolean; lock?: object; step?: string; status?: string }, record) => {
    const { projectPath, host, giveScript, giveState } = teamLoopAtWork()
    const {
      execute = true,
      status = JSON.stringify({ nextSafeCommand: { command: PACKET } }),
      step = 'console.log(JSON.stringify({ receiptOnly: process.env.TEAM_HUB_RECEIPT_ONLY }))',
    } = given
    giveScript('company-shape-status', `console.log(${JSON.stringify(status)})`)
    giveScript('feedback-batch-lane-packet', step)
    if (given.lock) giveState('team-hub-loop-company-shape-maintenance.lock.json', given.lock)
    expect(await runCompanyShapeMaintenance({ projectPath, execute, fixture: null }, host)).toMatchObject(
      record,
    )
  },
)

test('the scheduler, which inherits nothing, is told where the backend is', async () => {
  const { run } = teamLoopAtWork({ FEEDBACK_BATCH_BACKEND_REPO: 'nuvro/backend' })
  const { stdout } = await run('team-hub-loop-launch-agent', '--print-plist --maintain-company-shape-proof')
  expect(stdout).toMatch(/<key>FEEDBACK_BATCH_BACKEND_REPO<\/key>\s*<string>nuvro\/backend</)
  expect(stdout).not.toContain('FEEDBACK_BATCH_BACKEND_ROOT')
})
