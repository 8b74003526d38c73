import { type Fields, finiteNumber } from '../../../base/json/fields'
import { PREFLIGHT_READY_MIN_REMAINING_SECONDS } from '../../batch'
import { present } from '../../packet/wording'
import type { GateFacts } from '../laneFacts'
import { mergeBlockers, wrongTargetBlocker } from '../preflight/pullRequests'
import type { LaneIntegrationSummary } from './evidence'

const READY = 'ready-for-human-decision'

/** Whether a person may be asked about this lane now. Without proof of its own, the whole batch's proof may be used. */
export function readiness(
  gate: GateFacts,
  preflightBlockers: string[],
  lanePrs: Fields[],
  integration: LaneIntegrationSummary,
) {
  const preflightFresh = Boolean(gate.preflightFreshness?.isFresh)
  const remaining = finiteNumber(gate.preflightFreshness?.remainingSeconds) ?? 0
  const preflightRunwayReady = preflightFresh && remaining > PREFLIGHT_READY_MIN_REMAINING_SECONDS
  const lanePrsReady = lanePrs.every(prReady)
  const fileBlockers = integration?.receiptFileBlockers ?? []
  const integrationCurrent =
    integration?.currentWithLatestPreflight ??
    gate.integrationFreshness?.status === 'current-with-latest-preflight'
  const statusAskable =
    Boolean(integration?.currentWithLatestPreflight) ||
    (gate.isBatchAskable && preflightBlockers.length === 0 && fileBlockers.length === 0)

  // The first row with a blocker determines the state.
  const holds: [state: string, ...blockers: (string | false)[]][] = [
    ['hold-for-preflight-receipt', ...preflightBlockers],
    ['hold-for-fresh-preflight', !preflightFresh && 'latest preflight receipt is not fresh'],
    [
      'refresh-before-asking-expiring-soon',
      preflightFresh &&
        !preflightRunwayReady &&
        `latest preflight receipt has ${remaining} seconds remaining; refresh before asking for approval`,
    ],
    [
      'hold-for-lane-pr-state',
      !lanePrsReady && 'lane PR state is not clean/mergeable in the latest preflight',
    ],
    [
      'hold-for-lane-integration-proof',
      ...fileBlockers,
      !integrationCurrent &&
        'lane needs current local integration proof against the latest preflight backend master',
    ],
    ['hold-for-status-refresh', !statusAskable && 'company-shape status is not askable yet'],
  ]
  const state = holds.find(([, ...blockers]) => blockers.some(Boolean))?.[0] ?? READY
  return {
    state,
    safeToAskHumanApproval: state === READY,
    safeToAct: false,
    preflightFresh,
    preflightRunwayReady,
    preflightRemainingSeconds: remaining,
    minReadyRemainingSeconds: PREFLIGHT_READY_MIN_REMAINING_SECONDS,
    lanePrsReady,
    integrationCurrent,
    statusAskable,
    blockers: holds.flatMap(([, ...blockers]) => present(...blockers)),
  }
}

const prReady = (pr: Fields) => !wrongTargetBlocker(pr) && mergeBlockers(pr).length === 0
