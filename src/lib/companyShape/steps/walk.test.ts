import { readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { expect, test } from 'vitest'
import { liveBatch } from '../../../../test/support/batchSteps'
import { runCompanyShapeMaintenance } from '../../teamHub/loop/cadence/companyShapeMaintenance'
import { createScriptHost } from '../../teamHub/loop/scriptHost'
import { BATCH_PRS } from '../batch'

const LANE = 'lane-b-transport'

test('a batch goes from its preflight through an approval to the inventory of its proof', async () => {
  const batch = liveBatch([68])
  const { root, gh, script } = batch
  const host = createScriptHost(batch.appPath, batch.env)
  await batch.installScripts()
  batch.notes()
  // Integrating the whole batch too keeps the steps from waiting.
  batch.integratedOn(batch.masterSha())
  const status = async () => (await script('company-shape-status')).receipt
  const hubLoop = () => runCompanyShapeMaintenance({ projectPath: root, execute: true, fixture: null }, host)

  expect(await script('feedback-batch-preflight')).toMatchObject({ exitStatus: 0 })
  const asked = await script('feedback-batch-lane-ask-bundle', `--lane ${LANE} --attempts 1`)
  expect(asked.receipt).toMatchObject({ status: 'ready-for-human-approval', laneId: LANE, blockers: [] })
  expect(asked.stderr).toContain(`refreshing local integration proof for ${LANE}`)
  expect(JSON.parse(readFileSync(asked.receipt.lanePacketReceipt, 'utf8')).lane.prs).toEqual([68])

  // The person pastes the brief's command into a shell.
  const { stdout: brief } = await script('company-shape-status', '--brief')
  expect(brief).toContain(`Split lanes: 1/5 ready; recommended ${LANE}`)
  expect(brief).toContain(`lane ${LANE}; receipt ${relative(root, asked.receipt.receiptPath)}`)
  await host.run(['sh', '-c', /^Approval note command: (.*)/m.exec(brief)![1]!], { cwd: root })

  expect(await hubLoop()).toMatchObject({
    ok: true,
    summary: { status: 'ready-for-approved-execution-plan', approvalRef: 'task:TRQ-309:v1' },
  })
  const { latestLaneExecutionPlan: plan, latestLaneAskBundle: bundle } = await status()
  expect(plan).toMatchObject({ approvalCaptured: true, approvalLinkedToLatestAskBundle: true })
  expect(bundle.postProductionCloseoutAuditCommand).toContain(`--execution-plan ${plan.receiptPath} `)
  expect(gh.calls().filter(([, verb]) => verb !== 'view')).toEqual([])

  // The merge is done by people, not by the steps.
  const headSha = batch.moveMaster({ 'merged.txt': 'All five\n' })
  for (const number of BATCH_PRS) gh.putPull({ number, state: 'MERGED', mergeCommit: { oid: headSha } })
  const ciRun = { databaseId: 7, workflowName: 'CI', headSha, status: 'completed', conclusion: 'success' }
  gh.answer({ 'run list': { prints: [ciRun] }, 'workflow list': { prints: 'Deploy\tactive\t1' } })
  expect((await script('feedback-batch-preflight')).receipt.batchState).toBe('all-prs-merged')

  expect(await hubLoop()).toMatchObject({
    ok: true,
    blocked: true,
    summary: { backendHeadConsistency: { status: 'preflight-and-ci-match' } },
  })
  expect((await script('company-shape-status', '--brief')).stdout).toMatch(
    /^Post-merge inventory: needs-production-proof; backend proof ci-green;.*; blocker production execution proof is missing/m,
  )
})
