/** The six things that the company must be able to show, with the evidence and the gaps of each. */
import { SOURCE_TASK } from '../batch'
import type { DocumentFacts } from '../documents'
import { type Gate, integrationRefreshLine } from './gate'
import { readyShare } from './splitLaneDecision'
import type { CompanyShapeSplitLaneReadiness } from './splitLaneReadiness'
import { present } from './wording'

export const INBOX_FEEDS_ALL = 'Review Inbox parser feeds CLI, Commander, and Team Hub'

/** `waitingCount` is the number of decisions that the person must take. */
export function buildProofAssets(
  facts: DocumentFacts,
  gate: Gate,
  readiness: CompanyShapeSplitLaneReadiness,
  waitingCount: number,
) {
  const { integration, bottleneck } = gate
  const { workspaceSeatRepeatReady: isRepeated, customerLoopQueueReady: hasLoops } = facts
  return [
    {
      id: 'approval-freshness-gate',
      status: 'requires-fresh-preflight',
      evidence: [
        'Review Inbox packet has a freshness rule',
        'live canary runbook has a fresh preflight receipt schema',
      ],
      missing: ['fresh preflight receipt immediately before merge/deploy/canaries'],
    },
    {
      id: 'feedback-reliability-loop',
      status: 'blocked-on-human-approval',
      evidence: present(
        'Review Inbox approval packet exists',
        `local integration proof is recorded in ${SOURCE_TASK}`,
        'live canary runbook exists',
        facts.splitPlanReady && 'feedback-batch-split-plan.md defines lane-scoped approval options',
        readiness.readyCount > 0 && `${readyShare(readiness)} split lanes have current lane-local proof`,
        bottleneck?.summary,
        integration.status === 'current-with-latest-preflight' &&
          'latest local integration report is clean against current backend master',
        integration.status === 'stale-against-latest-preflight' &&
          `local integration report is clean but stale against latest preflight master ${integration.latestPreflightBackendMasterSha}`,
      ),
      missing: present(
        bottleneck && 'human-controlled backend merge/freeze window or smaller batch lane',
        integrationRefreshLine(gate),
        'merge receipts',
        'deploy receipt',
        'live canary receipts',
        'filled decision traces',
        'second feedback-closure approval',
        'feedback mutation receipts',
      ),
    },
    {
      id: 'workspace-seat-proof-chain',
      status: isRepeated ? 'local-repeat-receipt' : 'local-proof-chain',
      evidence: present(
        'seat inputs cite personal_context',
        `workspace inputs cite MAP, Review Inbox, ${SOURCE_TASK}, and backend PC/BC analysis`,
        isRepeated &&
          'workspace-seat-repeat-receipt.md links outside-repo sources to receipt-backed Tarquen work',
      ),
      missing: facts.marketClaimGaps.filter(
        gap => !(isRepeated && /repeat workflow that begins outside this repo/i.test(gap)),
      ),
    },
    {
      id: 'weekly-customer-proof-report',
      status: facts.reportStatus,
      evidence: ['draft report artifact exists'],
      missing: [
        'production canary receipts',
        'filled decision traces',
        'customer proof report readiness receipt',
        'human customer proof send approval receipt',
        'customer proof send evidence receipt',
        'parent closeout review receipt',
        'parent completion audit receipt',
        'human approval before customer-facing send',
      ],
    },
    {
      id: 'review-inbox-authority-surface',
      status: waitingCount > 0 ? 'waiting-for-human' : 'no-active-approval',
      evidence: [INBOX_FEEDS_ALL, `${waitingCount} needs-human packet(s) currently loaded`],
      missing: present(waitingCount > 0 && 'human decision on current approval packet'),
    },
    {
      id: 'customer-loop-queue',
      status: hasLoops ? 'ready-to-route' : 'missing-owner-verifier-map',
      evidence: present(
        hasLoops && 'customer-loop-queue.md names at least three loops',
        hasLoops && 'each loop has owner, verifier, human gate, receipt path, and stop rule',
      ),
      missing: present(!hasLoops && '2-3 customer loops with named owners and verifiers'),
    },
  ]
}
