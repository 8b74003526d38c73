/** Lists the proof that a merged batch still needs. Its stages form a chain, and only the first gaps are reported. */
import { type Fields, listOf } from '../../../base/json/fields'
import { NO_AUTHORITY } from '../../batch'
import { buildCompanyShapeStatus, type StatusPacket } from '../../packet/buildStatus'
import { present } from '../../packet/wording'
import { text } from '../../receipts/summaryFields'
import { CHANGES_NOTHING } from '../frame/guardrails'
import { EXIT, type Step } from '../frame/step'
import type { BackendCi } from './ciEvidence'
import { type ManualVerification, summarizeManualLocalVerification } from './manualVerification'
import { readBackendCiEvidence } from './readCi'

interface Evidence {
  packet: StatusPacket
  ci: BackendCi
  manual: ManualVerification
}

const READY = 'ready-for-human-parent-close'
const COMPLETE_STATUSES: unknown[] = [
  'complete',
  'ready-for-parent-close',
  'ready-for-human-send-approval',
  READY,
  'ready-for-human-completion-review',
]

export const postMergeProofInventoryStep: Step = {
  kind: 'post-merge-proof-inventory',
  usage: [
    '[--project <path>] [--out <path>] [--repo <owner/name>] [--branch <name>] [--ci-fixture <path>] [--no-write] [--pretty]',
    'Lists the production, CI and manual proof that the merged batch still lacks.',
    'It never merges PRs, dispatches deploy workflows, runs live canaries, mutates feedback, or sends customer proof.',
  ],
  valueOptions: ['--project', '--out', '--repo', '--branch', '--ci-fixture'],
  async work(run) {
    const packet = await buildCompanyShapeStatus(run.root, run.now())
    const { postMergeState } = packet
    const ci = await readBackendCiEvidence(run)
    const manual = await summarizeManualLocalVerification(run.root, postMergeState.backendMasterSha)
    const evidence = { packet, ci, manual }
    const blockers = blockersOf(evidence)
    const onceMerged = blockers.length > 0 ? 'needs-production-proof' : READY
    const status = postMergeState.allPrsMerged ? onceMerged : 'not-post-merge'
    return {
      exitStatus: status === READY ? EXIT.ready : EXIT.held,
      receipt: head => ({
        ...head,
        mode: run.isWriting ? 'write-receipt' : 'dry-run',
        ...NO_AUTHORITY,
        humanApprovalRequired: true,
        mutatesFeedback: false,
        sendsCustomerMessage: false,
        status,
        postMergeState,
        latestPreflight: packet.approvalFreshness.latestPreflight ?? null,
        backendHeadConsistency: headConsistency(evidence),
        backendCi: ci,
        proofInventory: proofInventory(evidence),
        blockers,
        nextHumanMove: nextHumanMove(evidence),
        guardrails: ['receipt-only inventory', ...CHANGES_NOTHING, 'does not send or publish customer proof'],
      }),
    }
  },
}

function blockersOf(evidence: Evidence): string[] {
  const { packet, ci, manual } = evidence
  const done = completedStages(packet)
  const head = headConsistency(evidence)
  const onceMerged = [
    head.status === 'preflight-stale' &&
      `latest backend CI head ${head.latestCiHeadSha} differs from latest preflight backendMasterSha ${head.latestPreflightBackendMasterSha}; refresh preflight before production proof or feedback closure`,
    !done.production &&
      'production execution proof is missing: deploy receipt, live canary receipt, and decision-trace receipt are required',
    ...(ci.manualProofPath ? manual.blockers : []),
    ...(done.production ? [] : ci.blockers),
  ]
  return present(
    ...(packet.postMergeState.allPrsMerged
      ? onceMerged
      : ['latest preflight does not show all PRs #67-#71 merged']),
    done.production &&
      !done.closure &&
      'feedback closure proof is missing: second approval and mutation receipt are required',
    done.closure &&
      !done.customerProof &&
      'customer proof chain is missing: report readiness, send approval, and send evidence receipts are required',
    done.customerProof &&
      !done.parent &&
      'parent closeout proof is missing: parent review and completion audit receipts are required',
  )
}

function completedStages(packet: StatusPacket) {
  const audit = packet.latestLaneCloseoutAudit
  return {
    production:
      audit?.executionResultComplete ||
      audit?.status === 'ready-for-feedback-closure-approval' ||
      audit?.status === 'ready-for-parent-close',
    closure:
      packet.latestFeedbackClosureApproval.feedbackMutationApproved &&
      packet.latestFeedbackMutationReceipt.status === 'complete',
    customerProof:
      packet.latestCustomerProofReportReceipt.customerFacingAllowed &&
      packet.latestCustomerProofSendApproval.customerSendApproved &&
      packet.latestCustomerProofSendReceipt.customerFacingSendDocumented,
    parent:
      packet.latestParentCloseoutReview.readyForParentClose &&
      packet.latestParentCompletionAudit.readyForHumanCompletionReview,
  }
}

function headConsistency({ packet, ci }: Evidence) {
  const [preflightSha, ciSha] = [packet.postMergeState.backendMasterSha, text(ci.latestCiRun?.headSha)]
  const matches = ciSha !== null && ciSha === preflightSha
  const compared = matches ? 'preflight-and-ci-match' : 'preflight-stale'
  return {
    latestPreflightBackendMasterSha: preflightSha,
    latestCiHeadSha: ciSha,
    matches,
    status: preflightSha && ciSha ? compared : 'insufficient-sha-evidence',
  }
}

const proofInventory = ({ packet, manual }: Evidence) => ({
  laneCloseout: receiptState(packet.latestLaneCloseoutAudit, 'missing-lane-closeout-audit'),
  manualLocalVerification: manual,
  feedbackClosureApproval: receiptState(
    packet.latestFeedbackClosureApproval,
    'missing-feedback-closure-approval',
  ),
  feedbackMutation: receiptState(packet.latestFeedbackMutationReceipt, 'missing-feedback-mutation'),
  customerProofReport: receiptState(packet.latestCustomerProofReportReceipt, 'missing-customer-proof-report'),
  customerProofSendApproval: receiptState(
    packet.latestCustomerProofSendApproval,
    'missing-customer-proof-send-approval',
  ),
  customerProofSend: receiptState(packet.latestCustomerProofSendReceipt, 'missing-customer-proof-send'),
  parentCloseoutReview: receiptState(packet.latestParentCloseoutReview, 'missing-parent-closeout-review'),
  parentCompletionAudit: receiptState(packet.latestParentCompletionAudit, 'missing-parent-completion-audit'),
})

function receiptState(summary: Fields | null, missingStatus: string) {
  if (!summary?.receiptPath)
    return {
      receiptPath: null,
      status: missingStatus,
      complete: false,
      blockers: [`${missingStatus} receipt is missing`],
    }
  const { receiptPath, status, executionResultComplete, readyForParentClose, readyForHumanCompletionReview } =
    summary
  const saysSo = Boolean(executionResultComplete || readyForParentClose || readyForHumanCompletionReview)
  return {
    receiptPath,
    status,
    complete: saysSo || COMPLETE_STATUSES.includes(status),
    blockers: listOf(summary.blockers),
  }
}

function nextHumanMove({ packet, ci, manual }: Evidence) {
  if (!packet.postMergeState.allPrsMerged)
    return 'Refresh the feedback preflight before treating the batch as post-merge.'
  const first =
    'and decision-trace receipts before any feedback mutation, customer proof, or parent completion.'
  if (!ci.manualProofPath) return `Collect deploy, live canary, ${first}`
  const rest = `deploy, live canary or 24h recurrence, ${first}`
  if (!manual.complete) return `Ignore GitHub Actions billing; collect manual local verification, ${rest}`
  const verified =
    manual.proofScope === 'focused-path-local'
      ? 'Focused-path manual local verification is current with dirty worktree disclosure'
      : 'Manual local verification is current'
  return `${verified}; ignore GitHub Actions billing and collect ${rest}`
}
