/** The five possible safe next commands, each with why and when to run it. All of them only read. */

import { RUNS_FOLDER } from '../../projects/runsFolder'
import { NO_AUTHORITY } from '../batch'
import {
  FEEDBACK_GATE_REFRESH_COMMAND,
  FEEDBACK_GATE_REQUIRE_READY_COMMAND,
  FEEDBACK_POST_MERGE_PROOF_INVENTORY_COMMAND,
  laneAskBundleCommand,
  lanePacketCommand,
} from '../commands'
import type { RecentLaneApproval } from '../handoffs/laneApproval'
import { captureApprovalCommand } from '../handoffs/laneHandoffs'
import { receiptPrefix } from '../receipts/discovery'

export type CompanyShapeNextSafeCommand = {
  label: string
  command: string
  /** The same command, but it fails unless the person may be asked. */
  requireReadyCommand?: string
  reason: string
  when: string
  writesReceipt: boolean
  expectedReceiptPrefix: string
  approvalCapture?: Record<string, unknown>
  includes: string[]
  externalActionsAllowed: boolean
  safeToAct: boolean
  blockedActions: string[]
}

const writes = (kind: string) => ({
  writesReceipt: true,
  expectedReceiptPrefix: `${RUNS_FOLDER}/${receiptPrefix(kind)}`,
})

const readsOnly = (...alsoBlocked: string[]) => ({
  ...NO_AUTHORITY,
  blockedActions: [
    'merge PRs',
    'dispatch deploy workflows',
    'run live canaries',
    'resolve, close, delete, archive, or notify feedback',
    ...alsoBlocked,
  ],
})

export const gateRefreshCommand = (reason: string): CompanyShapeNextSafeCommand => ({
  label: 'Refresh feedback gate',
  command: FEEDBACK_GATE_REFRESH_COMMAND,
  requireReadyCommand: FEEDBACK_GATE_REQUIRE_READY_COMMAND,
  reason,
  when: 'before any merge/deploy/live-canary approval ask or external action',
  ...writes('gate-refresh'),
  includes: [
    'read-only backend feedback preflight',
    'read-only backend master stability probe',
    'receipt-backed approval handoff',
  ],
  ...readsOnly(),
})

export const buildPostMergeProofInventoryCommand = (): CompanyShapeNextSafeCommand => ({
  label: 'Record post-merge proof inventory',
  command: FEEDBACK_POST_MERGE_PROOF_INVENTORY_COMMAND,
  reason:
    'PRs #67-#71 are already merged; stop merge approval asks and inventory the missing deploy, live canary, decision-trace, feedback, and customer proof receipts.',
  when: 'before feedback closure, customer-facing claims, or parent completion',
  ...writes('post-merge-proof-inventory'),
  includes: [
    'latest merged PR evidence',
    'missing deploy/live canary/decision-trace proof',
    'feedback mutation and customer-send guardrails',
  ],
  ...readsOnly('send or publish customer proof'),
})

export const askBundleRefreshCommand = (laneId: string | undefined): CompanyShapeNextSafeCommand => ({
  label: 'Refresh lane ask bundle',
  command: laneAskBundleCommand(laneId),
  reason: `Split-lane proof is not currently askable; refresh ${laneId ?? 'lanes'}, select the askable lane, and write the execution-plan receipt in one read-only bundle.`,
  when: 'before presenting the lane-scoped approval ask',
  ...writes('lane-ask-bundle'),
  includes: [
    `read-only ${laneId ?? 'split-lane'} refresh`,
    'recommended lane packet',
    'lane execution-plan receipt',
    'post-approval command with copied approval text',
  ],
  ...readsOnly(),
})

export const lanePacketRefreshCommand = (laneId: string): CompanyShapeNextSafeCommand => ({
  label: 'Refresh recommended lane packet',
  command: lanePacketCommand(laneId),
  reason:
    'Lane-local proof is current; rerun this read-only packet immediately before presenting or acting on the lane-scoped decision.',
  when: 'immediately before presenting the lane-scoped approval ask',
  ...writes(`lane-packet-${laneId}`),
  includes: [
    'read-only lane PR preflight',
    'current lane-local integration receipt',
    'lane-scoped approval ask with no production authority',
  ],
  ...readsOnly(),
})

/** Null without an approval of the recommended lane, or if its plan already has one. */
export function buildApprovalCaptureNextSafeCommand(
  plan: { laneId: string | null; status: string | null; approvalCaptured: boolean } | null,
  approval: RecentLaneApproval,
): CompanyShapeNextSafeCommand | null {
  if (!approval) return null
  const { sourceTask, laneId, approvalRef, messageVersion, createdAt, maxAgeMs } = approval
  const isSettled = plan?.approvalCaptured || (plan?.status && plan.status !== 'needs-human-approval')
  if (plan?.laneId === laneId && isSettled) return null
  return {
    label: 'Capture lane approval receipt',
    command: captureApprovalCommand(laneId),
    reason:
      'A recent exact Human approval note exists; capture it into the lane ask bundle and execution-plan receipts without running production actions.',
    when: 'after the exact Human approval note and before any merge, deploy, live canary, or feedback mutation',
    ...writes('lane-ask-bundle'),
    approvalCapture: { sourceTask, laneId, approvalRef, messageVersion, createdAt, maxAgeMs },
    includes: [
      'recent exact Human approval note',
      'approval-captured lane ask bundle receipt',
      'approval-captured lane execution-plan receipt',
      'no production action authority',
    ],
    ...readsOnly(),
  }
}
