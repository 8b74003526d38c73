/** What the steps for a single lane record about it, and what they read from the status and the preflight. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { FEEDBACK_LANE_SEQUENCE, type Lane } from '../lanes'
import { at, flag, record, summarize, text, texts } from '../receipts/summaryFields'

export type GateFacts = ReturnType<typeof gateFactsOf>

export const laneRecord = (id: string, { title, prs, feedbackIds, traces, canaries, rollback }: Lane) => ({
  id,
  title,
  prs,
  feedbackIds,
  traces,
  canaries,
  rollback,
})

/** The main part of the short receipt for an unknown lane. */
export const unknownLane = (laneId: string) => ({
  laneId,
  status: 'unknown-lane',
  blockers: [`Unknown lane ${laneId}`],
  knownLanes: FEEDBACK_LANE_SEQUENCE,
})

/** Accepts any shape, as a fixture may replace the status. */
export const gateFactsOf = (status: unknown) =>
  summarize(
    {
      preflightPath: at('approvalFreshness.latestPreflight.receiptPath', text),
      preflightFreshness: at('approvalFreshness.preflightFreshness', record),
      isBatchAskable: at('approvalFreshness.safeToAskHumanApproval', flag),
      backendMasterChurn: record,
      integrationFreshness: record,
    },
    status,
  )

/** In the lane's order. If the preflight lacks a pull request, all its fields are "UNKNOWN". */
export function summarizeLanePrs(lane: Lane, preflight: Fields | null) {
  const known = listOf(preflight?.prs).map(recordOf)
  return lane.prs.map(number => {
    const pr = known.find(entry => Number(entry.number) === number) ?? {}
    return {
      number,
      state: text(pr.state) ?? 'UNKNOWN',
      ...summarize(texts('title', 'url', 'targetBranch', 'headBranch', 'headSha'), pr),
      mergeable: text(pr.mergeable) ?? 'UNKNOWN',
      mergeStateStatus: text(pr.mergeStateStatus) ?? 'UNKNOWN',
      statusChecks: listOf(pr.statusChecks),
    }
  })
}

export const prList = ({ prs }: Lane): string => prs.map(number => `#${number}`).join(', ')
