import { expect, test } from 'vitest'
import { liveBatch, stepsAtWork } from '../../../../../test/support/batchSteps'
import { MINUTE_MS } from '../../../base/durations'
import { FEEDBACK_LANE_SEQUENCE } from '../../lanes'
import { fixtureChild, takeAsPrinted } from '../frame/childAnswer'
import { runChain } from './chain'
import { refreshLanesStep } from './refreshLanes'

const [A = '', B = '', C = ''] = FEEDBACK_LANE_SEQUENCE

test('one command takes a lane from nothing to a question for the person', async () => {
  const { script, installScripts, receipt, masterSha, status } = liveBatch([68])
  await installScripts()
  receipt('preflight', { backendMasterSha: masterSha() })
  const refresh = await script('feedback-batch-refresh-lanes', `--attempts 1 --lane ${B} --no-report`)
  expect(refresh).toMatchObject({
    receipt: {
      blockers: [],
      steps: [
        { label: 'wait-stable', status: 2, receiptFileVerified: true },
        { label: 'post-integration-gate-refresh', status: 2, receiptFileVerified: true },
      ],
      laneIntegrations: [
        { command: expect.stringMatching(/--no-report$/), worktreeCleanup: { removed: true } },
      ],
      postGateTargetBackendMasterSha: masterSha(),
    },
    exitStatus: 0,
  })
  expect(refresh.stderr).toContain(`[feedback-batch:refresh-lanes] writing lane packet for ${B}\n`)
  expect((await status()).topBlocker).toMatch(`human decision ready for ${B}: 1/5 split lanes are ready`)
})

const CLEAN = { status: 'local-integration-clean', targetBackendMasterSha: 'a1' }
const ASKABLE = { readiness: { safeToAskHumanApproval: true } }
const NO_TARGET = 'could not establish a stable preflight target'

interface Given {
  args?: string
  firstPreflight?: object
  lastPreflight?: object
  /** For the second of three lanes. */
  integration?: object
  packet?: object
}

test.each<[Given, string[], number[]]>([
  [{ args: `--lanes ${A},nope` }, ['unknown lane(s): nope'], [0, 0, 0]],
  [
    { firstPreflight: { receiptPath: 'other.json' } },
    ['wait-stable preflight receiptPath must match the provided receipt file', NO_TARGET],
    [1, 0, 0],
  ],
  [{ integration: { status: 'hold-for-refresh' } }, [`lane ${B} integration is hold-for-refresh`], [1, 2, 0]],
  [
    { integration: { targetBackendMasterSha: 'b1' } },
    [`lane ${B} target b1 does not match gate target a1`],
    [1, 2, 0],
  ],
  [
    { integration: { fetchedBackendMasterSha: 'b1' } },
    [`lane ${B} fetched backend master b1 differs from gate target a1`],
    [1, 2, 0],
  ],
  [
    { lastPreflight: { backendMasterSha: 'b1' } },
    ['backend master moved from a1 to b1 after lane integrations'],
    [2, 3, 0],
  ],
  [
    { lastPreflight: { backendMasterSha: null } },
    [
      'post-integration gate refresh preflight backend master SHA is missing',
      'post-integration gate refresh did not expose a backend master target',
    ],
    [2, 3, 0],
  ],
  [
    { packet: { readiness: { state: 'hold-for-lane-pr-state' } } },
    [`lane ${B} packet is hold-for-lane-pr-state`],
    [2, 3, 3],
  ],
])('the chain with %j', async (given, blockers, reached) => {
  const project = stepsAtWork()
  const gate = (fields?: object) => ({
    latest: { preflightReceipt: project.receipt('preflight', { backendMasterSha: 'a1', ...fields }) },
  })
  project.write('chain.json', {
    waitStable: gate(given.firstPreflight),
    laneIntegrations: { [A]: CLEAN, [B]: { ...CLEAN, ...given.integration }, [C]: CLEAN },
    postGate: gate(given.lastPreflight),
    lanePackets: { [A]: ASKABLE, [B]: given.packet ?? ASKABLE, [C]: ASKABLE },
  })
  const args = `--fixture chain.json --lanes ${A},${B},,${C} ${given.args ?? ''}`
  const { exitStatus, receipt } = await project.run(refreshLanesStep, args)
  expect([exitStatus, receipt.status, receipt.blockers]).toEqual([2, 'hold-for-refresh', blockers])
  expect([receipt.steps.length, receipt.laneIntegrations.length, receipt.lanePackets.length]).toEqual(reached)
})

test('a lane whose turn comes late is integrated on a fresh preflight', async () => {
  const { root, receipt } = stepsAtWork()
  const gate = { latest: { preflightReceipt: receipt('preflight', { backendMasterSha: 'a1' }) } }
  let minutes = 0
  const answering =
    (packet: object, takes = 0) =>
    async () => {
      minutes += takes
      return takeAsPrinted(fixtureChild('step', 0, packet))
    }
  const children = {
    waitStable: answering(gate),
    runLaneIntegration: answering(CLEAN, 3),
    gateRefresh: answering(gate),
    runLanePacket: answering(ASKABLE),
  }
  const { steps, blockers } = await runChain(root, [A, B, C], children, () => minutes * MINUTE_MS)
  expect([steps.length, blockers]).toEqual([3, []])
})

test('a dry run has no preflight to build on; a list without a lane means all of them', async () => {
  const { run, giveStep, installScripts } = stepsAtWork()
  await installScripts()
  giveStep('wait-stable', 'console.error(process.argv.slice(2).join(" "))')
  const { receipt, stderr } = await run(refreshLanesStep, '--dry-run --lanes ,')
  expect(receipt).toMatchObject({
    mode: 'dry-run',
    receiptPath: null,
    totalLaneCount: 5,
    blockers: ['wait-stable preflight receipt path is missing', NO_TARGET],
  })
  expect(stderr).toContain('--attempts 3 --interval-ms 30000 --dry-run\n')
})
