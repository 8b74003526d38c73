/** Whether the whole batch's local integration is still based on master, and the reason if it never is. */
import { type Fields, textOf } from '../../base/json/fields'
import { DOCUMENTS, NO_AUTHORITY } from '../batch'
import { meta } from '../documents'
import type { CompanyShapeBackendMasterChurn } from '../receipts/preflight'
import { text } from '../receipts/summaryFields'
import { notesOf } from '../sourceTask'

export type IntegrationFreshness = ReturnType<typeof integrationFreshness>
export type CompanyShapeProcessBottleneck = ReturnType<typeof buildProcessBottleneck>

const GATE_DRIFT = /Final just-in-time gate.*failed closed because backend master moved/i

export function integrationFreshness(report: string, preflight: Fields | null) {
  const base = /base:\s+origin\/master\s+([\da-f]{40})/.exec(report)?.[1] ?? null
  const master = text(preflight?.backendMasterSha)
  const isClean = meta(report, 'Status').startsWith('local-integration-clean')
  const status = integrationStatus(isClean ? base : null, master)
  return {
    status,
    localIntegrationClean: isClean,
    needsRefresh: status === 'missing-local-integration-proof' || status === 'stale-against-latest-preflight',
    integrationBaseSha: base,
    latestPreflightBackendMasterSha: master,
    reportPath: DOCUMENTS.integrationReport,
  }
}

function integrationStatus(provenBase: string | null, master: string | null) {
  if (!provenBase) return 'missing-local-integration-proof'
  if (!master) return 'missing-latest-preflight'
  return provenBase === master ? 'current-with-latest-preflight' : 'stale-against-latest-preflight'
}

/** Master moves faster than the proof can be refreshed, so only a person can help. */
export function buildProcessBottleneck(
  task: Fields | null,
  integration: IntegrationFreshness,
  churn: CompanyShapeBackendMasterChurn,
  gateRefresh: { receiptPath: string | null; status: string | null } | null,
  splitPlanReady: boolean,
) {
  const drifts = notesOf(task).filter(({ content }) => GATE_DRIFT.test(textOf(content))).length
  if (drifts < 2 || !integration.needsRefresh || churn.status !== 'moving') return null
  return {
    id: 'backend-master-churn',
    status: 'needs-human-controlled-merge-window',
    summary: `clean local integration proof has expired at the final gate ${drifts} times because backend master kept moving`,
    latestIntegrationBaseSha: integration.integrationBaseSha,
    latestPreflightBackendMasterSha: integration.latestPreflightBackendMasterSha,
    latestGateReceipt: gateRefresh?.receiptPath ?? null,
    latestGateStatus: gateRefresh?.status ?? null,
    splitPlanPath: splitPlanReady ? DOCUMENTS.splitPlan : null,
    nextHumanMove:
      'set a short backend merge/freeze window or split the PR batch before asking for merge/deploy/live-canary approval',
    agentCanDo: [
      'continue bounded read-only wait-stable refreshes',
      'refresh local integration only after the latest backend master repeats',
      'prepare the approval packet once the final gate is askable',
    ],
    humanRequiredFor: [
      'pausing or sequencing competing backend master merges',
      'approving PR merge/deploy/live canaries',
      'approving later feedback mutation separately',
    ],
    ...NO_AUTHORITY,
  }
}
