import { expect, test } from 'vitest'
import { stepsAtWork } from '../../../../../test/support/batchSteps'
import { lanePacketStep } from './lanePacket'

const SHA = 'a'.repeat(40)
const PR = { number: '67', targetBranch: 'master', mergeable: 'MERGEABLE', mergeStateStatus: 'CLEAN' }
const PREFLIGHT = { schema: 'nuvro.feedback_batch_preflight.v1', backendMasterSha: SHA, prs: [PR] }
const PROOF = {
  schema: 'nuvro.feedback_batch_lane_integration.v1',
  targetBackendMasterSha: SHA,
  currentWithLatestPreflight: true,
}

const NO_PROOF = 'lane needs current local integration proof against the latest preflight backend master'
const NOT_ASKABLE = 'company-shape status is not askable yet'

interface Given {
  age?: number
  preflight?: object
  /** Oldest first. */
  proofs?: object[]
  isBatchIntegrated?: boolean
}

test.each<[string, Given, string[]]>([
  ['ready-for-human-decision', { age: 179 }, []],
  [
    'ready-for-human-decision',
    { proofs: [], isBatchIntegrated: true, preflight: { preflightClean: true } },
    [],
  ],
  ['hold-for-status-refresh', { proofs: [], isBatchIntegrated: true }, [NOT_ASKABLE]],
  [
    'refresh-before-asking-expiring-soon',
    { age: 180 },
    ['latest preflight receipt has 120 seconds remaining; refresh before asking for approval'],
  ],
  ['hold-for-fresh-preflight', { age: 300 }, ['latest preflight receipt is not fresh']],
  [
    'hold-for-preflight-receipt',
    { preflight: { schema: 'x' } },
    [`latest preflight schema must be ${PREFLIGHT.schema}`],
  ],
  [
    'hold-for-lane-pr-state',
    { preflight: { prs: [{ ...PR, statusChecks: [{ state: 'PENDING' }] }] } },
    ['lane PR state is not clean/mergeable in the latest preflight'],
  ],
  // Master has moved since the lane was integrated.
  ['hold-for-lane-integration-proof', { preflight: { backendMasterSha: 'b1' } }, [NO_PROOF, NOT_ASKABLE]],
  [
    'hold-for-lane-integration-proof',
    { proofs: [{}, { receiptPath: 'other.json' }] },
    ['lane integration receiptPath must match the loaded receipt file', NO_PROOF, NOT_ASKABLE],
  ],
])('%s with %j', async (status, { age = 0, preflight, proofs = [{}], isBatchIntegrated }, blockers) => {
  const project = stepsAtWork()
  project.receipt('preflight', { ...PREFLIGHT, generatedAt: project.ago(age), ...preflight })
  for (const proof of proofs) project.receipt('lane-integration-lane-a-scheduler', { ...PROOF, ...proof })
  if (isBatchIntegrated) project.integratedOn(SHA)
  expect(await project.run(lanePacketStep)).toMatchObject({ exitStatus: 0, receipt: { status, blockers } })
})

test("a fixture's status reads no proof from the project; an unknown lane is a failure", async () => {
  const { run, receipt, write } = stepsAtWork()
  receipt('lane-integration-lane-a-scheduler', PROOF)
  write('status.json', {})
  expect((await run(lanePacketStep, '--fixture-status status.json')).receipt).toMatchObject({
    mode: 'fixture',
    freshness: {
      laneIntegration: null,
      preflightReceipt: { blockers: ['latest preflight receiptPath is required'] },
    },
  })
  const missing = await run(
    lanePacketStep,
    '--fixture-status status.json --fixture-lane-integration gone.json',
  )
  expect(missing.receipt.blockers).toContain(
    'lane integration receipt file is missing or unreadable: receipt file is missing',
  )
  await expect(run(lanePacketStep, '--lane --no-write')).rejects.toThrow(
    'Unknown lane --no-write\nKnown lanes: lane-a',
  )
  expect((await run(lanePacketStep, '--list')).receipt.lanes[1]).toMatchObject({
    id: 'lane-b-transport',
    prs: [68],
  })
})
