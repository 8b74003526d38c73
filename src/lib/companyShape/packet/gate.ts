/**
 * The gate of the whole batch: what blocks it, what to tell the person, and why to refresh it. Each of the three has
 * its own order of rules, of which the first match decides.
 */
import { recordOf, textOf } from '../../base/json/fields'
import { FEEDBACK_GATE_REQUIRE_READY_COMMAND, FEEDBACK_POST_MERGE_PROOF_INVENTORY_COMMAND } from '../commands'
import { type CompanyShapeBackendMasterChurn, onlyUnknownMergeabilityBlockers } from '../receipts/preflight'
import type {
  CompanyShapePostMergeProofInventorySummary,
  CompanyShapeStabilitySummary,
} from '../receipts/stepSummaries'
import type { CompanyShapeApprovalFreshness } from './approvalFreshness'
import type { CompanyShapeProcessBottleneck, IntegrationFreshness } from './integration'
import { buildPostMergeProofInventoryCommand, gateRefreshCommand } from './safeCommands'
import { fenced } from './wording'

export interface Gate {
  approval: CompanyShapeApprovalFreshness
  integration: IntegrationFreshness
  stability: CompanyShapeStabilitySummary
  churn: CompanyShapeBackendMasterChurn
  bottleneck: CompanyShapeProcessBottleneck
  inventory: CompanyShapePostMergeProofInventorySummary
}

const NO_MUTATION = 'No production or feedback mutation is approved.'
const MANUAL_PROOF_COMMAND =
  'npm run feedback-batch:lane-execution-result -- --execution-plan <approved-plan> --merge-receipt <merge> --deploy-receipt <manual-deploy> --canary-receipt <canary-or-recurrence> --decision-trace-receipt <trace>'

const isMerged = ({ approval }: Gate) => approval.postMergeState.allPrsMerged

/** An old probe matters only while an integration target must be chosen. */
const stabilityHasExpired = ({ stability, integration }: Gate) =>
  stability?.isFresh === false && integration.needsRefresh

const sampleHasMoved = ({ stability }: Gate) =>
  stability?.isFresh === true && stability.matchesLatestPreflight === false

/** Integrating is pointless while only one preflight has seen the new master. */
const preflightRepeatBlocksIntegrationRefresh = ({ integration, churn }: Gate) =>
  integration.needsRefresh && churn.integrationRefreshCooldown

const shown = (fact: string | number | null | undefined) => fact ?? 'unknown'

export const buildNextSafeCommand = (gate: Gate) =>
  isMerged(gate) ? buildPostMergeProofInventoryCommand() : gateRefreshCommand(refreshReason(gate))

function refreshReason(gate: Gate): string {
  if (gate.approval.blockerKind === 'stale-preflight-receipt')
    return 'The latest preflight receipt expired; refresh preflight, stability, and handoff together before asking for approval.'
  if (stabilityHasExpired(gate))
    return 'The stability receipt expired while local integration needs refresh; rerun the full read-only gate before choosing an integration target.'
  if (sampleHasMoved(gate))
    return 'The backend master sample moved past the latest preflight; refresh the full read-only gate before asking or integrating.'
  if (preflightRepeatBlocksIntegrationRefresh(gate))
    return 'The latest backend master has appeared in only one recent preflight; rerun the read-only gate until the target repeats before refreshing integration.'
  if (gate.integration.needsRefresh)
    return 'Local integration proof is stale; refresh the gate first so the integration target comes from current receipt truth.'
  if (gate.approval.safeToAskHumanApproval)
    return 'The packet is askable now; use the fail-closed ready command immediately before presenting the human decision.'
  return 'Refresh the read-only preflight, backend stability probe, and approval handoff before presenting the operator packet.'
}

export function topBlockerFromPreflight(gate: Gate): string {
  const { approval, integration, stability, churn, bottleneck, inventory } = gate
  if (isMerged(gate)) {
    const ofCi = inventory?.blockers.find(blocker => /backend CI|Deploy Gate/i.test(textOf(blocker)))
    return `backend PRs #67-#71 are already merged; production deploy, live canary, and decision-trace proof is missing before feedback closure or customer proof${ofCi ? `; latest blocker: ${ofCi}` : ''}`
  }
  if (bottleneck) return `${bottleneck.summary}; next human-controlled move is ${bottleneck.nextHumanMove}`
  if (stabilityHasExpired(gate))
    return 'backend master stability receipt expired; run feedback-batch gate refresh before choosing an integration target'
  if (sampleHasMoved(gate))
    return `latest backend master sample ${shown(stability?.latestSampleSha)} does not match latest preflight ${shown(stability?.latestPreflightSha)}; run feedback-batch gate refresh before asking or integrating`
  if (preflightRepeatBlocksIntegrationRefresh(gate))
    return `latest backend master ${churn.latestBackendMasterSha} has only ${churn.latestConsecutiveReceiptCount} recent preflight receipt; rerun feedback-batch gate refresh before refreshing local integration`
  if (stability?.readyToRefreshIntegration && integration.needsRefresh)
    return `refresh local integration against stable backend master ${shown(stability.latestSampleSha ?? integration.latestPreflightBackendMasterSha)}`
  if (churn.status === 'moving' && integration.needsRefresh)
    return `backend master is moving across recent preflights; latest master ${churn.latestBackendMasterSha}`
  if (!approval.preflightFreshness.isFresh)
    return 'latest feedback preflight receipt expired; run feedback-batch gate refresh before asking for merge/deploy/live-canary approval'

  const blocked = approval.preflightClean ? null : approval.latestPreflight
  if (onlyUnknownMergeabilityBlockers(blocked) && integration.status === 'current-with-latest-preflight')
    return 'human approval for backend PR #67-#71 merge, production deploy, and live canaries; GitHub mergeability remains UNKNOWN but current local integration is clean'
  if (blocked?.blockers.length) return `fresh preflight blocked: ${blocked.blockers[0]}`
  return 'human approval for backend PR #67-#71 merge, production deploy, and read-only/live canaries'
}

/** What to do about an outdated integration; null if it is current. */
export function integrationRefreshLine(gate: Gate): string | null {
  if (!gate.integration.needsRefresh) return null
  if (stabilityHasExpired(gate) || sampleHasMoved(gate))
    return 'rerun feedback gate refresh until backend master stability matches latest preflight before refreshing full-batch local integration'
  if (preflightRepeatBlocksIntegrationRefresh(gate))
    return 'rerun feedback gate refresh until latest backend master repeats across preflight receipts before refreshing full-batch local integration'
  return `refresh full-batch local integration against latest backend master ${shown(gate.integration.latestPreflightBackendMasterSha)}`
}

/** The pending decision's question, passed on only if the proof has no objection. */
export function guardedHumanAsk(
  feedbackApproval: { userFacingAsk: string } | null,
  gate: Gate,
): string | null {
  const { approval, integration, stability, churn } = gate
  const master = shown(integration.latestPreflightBackendMasterSha)
  if (isMerged(gate)) return alreadyMerged(gate.inventory)
  if (stability && stabilityHasExpired(gate)) return holdForRefresh(tooOld('stability', stability))
  if (sampleHasMoved(gate))
    return holdForRefresh(
      `Latest backend master sample is ${shown(stability?.latestSampleSha)}, but the latest preflight receipt is ${shown(stability?.latestPreflightSha)}.`,
    )
  if (preflightRepeatBlocksIntegrationRefresh(gate))
    return holdForRefresh(
      `Latest preflight backend master is ${churn.latestBackendMasterSha} and has only ${churn.latestConsecutiveReceiptCount} consecutive receipt(s).`,
      'the latest backend master repeats across preflight receipts',
    )
  if (integration.needsRefresh)
    return holdUntil(
      'local integration is refreshed against the latest backend master',
      `Latest preflight backend master is ${master}, but the integration report is based on ${shown(integration.integrationBaseSha)}.`,
    )
  if (!approval.preflightFreshness.isFresh)
    return holdForRefresh(tooOld('preflight', approval.preflightFreshness))
  if (approval.status === 'current-local-integration-github-unknown-awaiting-human')
    return fenced(
      'Approve controlled merge/deploy/live canaries for PRs #67-#71, or hold until GitHub reports clean mergeability?',
      '',
      `Current local integration is clean against backend master ${master}. GitHub mergeability is still UNKNOWN, and feedback mutation stays separate.`,
    )
  if (approval.status === 'preflight-clean-awaiting-human')
    return fenced(
      'Approve controlled merge/deploy/live canaries for PRs #67-#71, or hold?',
      '',
      `Current local integration is clean against backend master ${master}, and the latest preflight receipt is clean.`,
      'Execution still requires explicit human approval. Feedback mutation stays separate.',
    )
  return feedbackApproval?.userFacingAsk || null
}

const holdUntil = (condition: string, ...lines: string[]) =>
  fenced(`Hold merge/deploy/live canaries for PRs #67-#71 until ${condition}.`, '', ...lines, NO_MUTATION)

const holdForRefresh = (finding: string, condition = 'the feedback gate refresh is rerun') =>
  holdUntil(condition, finding, `Next safe command: ${FEEDBACK_GATE_REQUIRE_READY_COMMAND}`)

const tooOld = (kind: string, age: { ageSeconds: number | null; validForSeconds: number }) =>
  `Latest ${kind} receipt is ${shown(age.ageSeconds)} seconds old and only valid for ${age.validForSeconds} seconds.`

const alreadyMerged = (inventory: Gate['inventory']) =>
  fenced(
    'Do not ask for merge approval: PRs #67-#71 are already merged.',
    '',
    ...withoutActions(inventory),
    `Next safe command: ${FEEDBACK_POST_MERGE_PROOF_INVENTORY_COMMAND}`,
    'Collect deploy, live canary, and decision-trace receipts before feedback closure, customer proof, or parent completion.',
    'No feedback mutation or customer notification is approved.',
  )

/** How to get production proof when GitHub Actions gives none. */
function withoutActions(inventory: Gate['inventory']): string[] {
  const manual = recordOf(inventory?.backendCi?.manualProofPath)
  const billing = textOf(inventory?.backendCi?.billingBlocker?.message)
  const warning = billing ? [`Actions warning: ${billing}`] : []
  if (manual.accepted)
    return [
      'GitHub Actions is optional. Do not wait on billing.',
      'Use the manual production proof lane instead: local verification receipt, manual deploy receipt, live canary or 24h recurrence receipt, and decision-trace receipt.',
      `Manual proof command: ${textOf(manual.nextCommand) || MANUAL_PROOF_COMMAND}`,
      ...warning,
      '',
    ]
  if (!billing) return []
  return [
    'GitHub Actions is optional if manual production proof exists; otherwise refresh the post-merge proof inventory.',
    ...warning,
    '',
  ]
}
