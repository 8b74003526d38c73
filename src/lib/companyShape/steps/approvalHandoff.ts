/**
 * Turns the status into the question about the whole batch: whether a person can be asked now, and with which choices.
 */
import { PREFLIGHT_READY_MIN_REMAINING_SECONDS, SOURCE_TASK } from '../batch'
import { buildCompanyShapeStatus } from '../packet/buildStatus'
import { present } from '../packet/wording'
import { AWAITS_A_HUMAN, CHANGES_NOTHING } from './frame/guardrails'
import { EXIT, type Step } from './frame/step'

const READY = 'ready-for-human-decision'
const EXPIRING = 'refresh-before-asking-expiring-soon'

export const approvalHandoffStep: Step = {
  kind: 'approval-handoff',
  usage: [
    '[--dry-run] [--require-ready]',
    'Says whether a human can be asked about the whole batch now, and with which options.',
  ],
  valueOptions: [],
  noWriteFlags: ['--dry-run'],

  async work({ root, given, isWriting, now }) {
    const status = await buildCompanyShapeStatus(root, now())
    const { schema, generatedAt, verdict, topBlocker, integrationFreshness, backendMasterStability } = status
    const approval = status.approvalFreshness
    const {
      safeToAskHumanApproval: isStatusSafe,
      preflightFreshness,
      latestPreflight,
      blockerKind,
    } = approval
    const hasRunway =
      isStatusSafe && preflightFreshness.remainingSeconds >= PREFLIGHT_READY_MIN_REMAINING_SECONDS
    const state = hasRunway ? READY : isStatusSafe ? EXPIRING : 'hold-for-refresh'
    return {
      exitStatus: given.has('--require-ready') && !hasRunway ? EXIT.held : EXIT.ready,
      receipt: head => ({
        ...head,
        mode: isWriting ? 'write-receipt' : 'dry-run',
        ...AWAITS_A_HUMAN,
        state,
        sourceStatus: { schema, generatedAt, verdict, topBlocker },
        reviewInboxItem:
          status.reviewInbox.items.find(({ sourceTask }) => sourceTask === SOURCE_TASK) ?? null,
        approvalFreshness: {
          status: approval.status,
          safeToAskHumanApproval: hasRunway,
          statusSafeToAskHumanApproval: isStatusSafe,
          safeToAct: false,
          blockerKind,
          preflightClean: approval.preflightClean,
          preflightFreshness,
          minReadyRemainingSeconds: PREFLIGHT_READY_MIN_REMAINING_SECONDS,
          latestPreflight,
        },
        integrationFreshness,
        backendMasterStability,
        nextHumanAsk: status.nextHumanAsk,
        decisionOptions: [...waysToGoOn(state, blockerKind), 'stop the batch'],
        requiredBeforeExternalAction: [
          ...approval.requiredChecks,
          'explicit human approval for merge, deploy, and live canaries',
          'separate later human approval before feedback mutation',
        ],
        evidence: present(
          integrationFreshness.reportPath,
          latestPreflight?.receiptPath,
          backendMasterStability?.receiptPath,
        ),
        guardrails: [...new Set([...status.guardrails, ...CHANGES_NOTHING])],
      }),
    }
  },
}

function waysToGoOn(state: string, blockerKind: string): string[] {
  if (blockerKind === 'batch-already-merged')
    return [
      'collect deploy, live canary, and decision-trace proof for already-merged PRs #67-#71',
      'keep feedback mutation and customer proof blocked',
    ]
  if (state === READY)
    return [
      'approve controlled merge/deploy/live canaries for PRs #67-#71',
      blockerKind === 'github-mergeability-unknown'
        ? 'hold until GitHub reports clean mergeability'
        : 'hold with no external action',
    ]
  return state === EXPIRING
    ? ['refresh read-only preflight/stability/handoff before asking for approval']
    : ['hold and refresh read-only preflight/stability/integration proof']
}
