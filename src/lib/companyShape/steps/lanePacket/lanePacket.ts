/**
 * The question about one lane, with all reasons for and against asking it now. A hold is a valid result too, and exits
 * 0.
 */
import { recordOf } from '../../../base/json/fields'
import { SOURCE_TASK } from '../../batch'
import { DEFAULT_LANE, FEEDBACK_LANE_SEQUENCE, LANES, SPLIT_PLAN_PATH } from '../../lanes'
import { buildCompanyShapeStatus } from '../../packet/buildStatus'
import { text } from '../../receipts/summaryFields'
import { APPROVES_NOTHING, AWAITS_A_HUMAN, CHANGES_NOTHING } from '../frame/guardrails'
import { readFixture } from '../frame/receiptFiles'
import { EXIT, type Step } from '../frame/step'
import { gateFactsOf, laneRecord, prList, summarizeLanePrs } from '../laneFacts'
import { readLaneIntegration, readPreflight } from './evidence'
import { readiness } from './readiness'

const REQUIRED_RECEIPTS = [
  'fresh lane preflight receipt',
  'lane local integration proof',
  'human approval for this lane only',
  'merge receipt for this lane',
  'deploy receipt',
  'lane canary receipt(s)',
  'decision trace update',
  'separate feedback mutation approval and receipt',
]

export const lanePacketStep: Step = {
  kind: 'lane-packet',
  usage: [
    '[--lane lane-a-scheduler] [--no-write] [--out path]',
    'Builds a read-only lane-scoped approval packet from the feedback batch split plan.',
    'It never merges PRs, dispatches deploy workflows, runs canaries, or mutates feedback.',
  ],
  valueOptions: ['--lane', '--out', '--fixture-status', '--fixture-lane-integration'],
  listsLanes: true,

  async work(run) {
    const { root, given } = run
    const laneId = given.text('--lane') ?? DEFAULT_LANE
    const lane = LANES.get(laneId)
    if (!lane) throw new Error(`Unknown lane ${laneId}\nKnown lanes: ${FEEDBACK_LANE_SEQUENCE.join(', ')}`)

    const fixture = given.path('--fixture-status')
    const status = recordOf(await (fixture ? readFixture(fixture) : buildCompanyShapeStatus(root, run.now())))
    const gate = gateFactsOf(status)
    const { receipt: preflight, ...preflightReceipt } = await readPreflight(root, gate.preflightPath)
    const lanePrs = summarizeLanePrs(lane, preflight)
    const laneIntegration = await readLaneIntegration(run, laneId, text(preflight?.backendMasterSha))
    const verdict = readiness(gate, preflightReceipt.blockers, lanePrs, laneIntegration)
    const batchIntegration = gate.integrationFreshness && {
      ...gate.integrationFreshness,
      appliesTo: 'full-batch',
      authorityForLaneDecision: false,
      laneDecisionUses: 'freshness.laneIntegration',
    }
    const { canaries, rollback, ...laneHead } = laneRecord(laneId, lane)

    return {
      exitStatus: EXIT.ready,
      laneId,
      receipt: head => ({
        ...head,
        mode: fixture ? 'fixture' : 'live-read-only',
        ...AWAITS_A_HUMAN,
        status: verdict.state,
        laneId,
        safeToAskHumanApproval: verdict.safeToAskHumanApproval,
        safeToAct: false,
        blockers: verdict.blockers,
        lane: { ...laneHead, whyThisSlice: lane.whyThisSlice, canaries, rollback },
        approvalAsk: `Approve controlled merge/deploy/live canary for ${laneId} only, or hold?`,
        approvalEffect: {
          approve: `approve merge/deploy/live canary for PR ${prList(lane)} only`,
          hold: 'no external state changes; rerun lane packet after fresh preflight/integration proof',
          stop: `no external state changes; leave ${SOURCE_TASK} waiting`,
          feedbackMutation: 'separate later approval after live proof',
        },
        source: {
          splitPlanPath: SPLIT_PLAN_PATH,
          statusGeneratedAt: text(status.generatedAt),
          statusVerdict: text(status.verdict),
          topBlocker: text(status.topBlocker),
          processBottleneck: status.processBottleneck ?? null,
          latestPreflightReceipt: preflightReceipt.receiptPath,
          latestLaneIntegrationReceipt: laneIntegration?.receiptPath ?? null,
        },
        freshness: {
          preflightFreshness: gate.preflightFreshness,
          preflightReceipt,
          integrationFreshness: batchIntegration,
          fullBatchIntegrationFreshness: batchIntegration,
          laneIntegration,
          backendMasterChurn: gate.backendMasterChurn,
        },
        lanePrs,
        readiness: verdict,
        requiredReceipts: REQUIRED_RECEIPTS,
        guardrails: ['read-only packet only', ...CHANGES_NOTHING, APPROVES_NOTHING],
      }),
    }
  },
}
