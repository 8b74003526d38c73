/** The two commands that record a lane's production. They are shown only once its plan is approved. */
import { type Fields, textOf } from '../../base/json/fields'
import { quoteWhereNeeded, stepCommand } from '../commands'

const EXECUTION_RESULT_INPUTS = [
  'approved lane execution-plan receipt',
  'merge receipt for each lane PR',
  'deploy receipt',
  'passing live canary receipt for each canonical lane canary',
  'filled decision trace receipt for each lane trace',
]

const CLOSEOUT_AUDIT_INPUTS = [
  'approved lane execution-plan receipt',
  'lane execution-result receipt with merge, deploy, live canary, and decision trace proof',
  'separate feedback closure approval receipt before feedback mutation',
  'feedback mutation receipt before parent close',
]

export const isApprovedPlan = ({ status, approvalCaptured }: Fields): boolean =>
  status === 'ready-for-approved-execution-plan' && Boolean(approvalCaptured)

/**
 * The post-production fields of an execution plan or an ask bundle. The receipt's own values win over those built here.
 */
export function postProductionFields(receipt: Fields, planReceiptPath: string | null) {
  const isReady = isApprovedPlan(receipt)
  const suppressed = suppressedUntilApproved(receipt.status)
  const plan = planReceiptPath && quoteWhereNeeded(planReceiptPath)
  const command = (recorded: unknown, built: string | null) =>
    isReady ? textOf(recorded) || built : suppressed
  const inputs = (recorded: unknown, usual: string[]): unknown[] =>
    Array.isArray(recorded) ? recorded : usual
  return {
    postProductionCommandsReady: isReady,
    postProductionCommandBlockers: isReady ? [] : [suppressed],
    postProductionExecutionResultCommand: command(
      receipt.postProductionExecutionResultCommand,
      plan && buildPostProductionExecutionResultCommand(plan),
    ),
    postProductionExecutionResultExpectedStatus:
      textOf(receipt.postProductionExecutionResultExpectedStatus) || 'complete',
    postProductionExecutionResultInputs: inputs(
      receipt.postProductionExecutionResultInputs,
      EXECUTION_RESULT_INPUTS,
    ),
    postProductionCloseoutAuditCommand: command(
      receipt.postProductionCloseoutAuditCommand,
      plan && buildPostProductionCloseoutAuditCommand(plan),
    ),
    postProductionCloseoutAuditExpectedStatus:
      textOf(receipt.postProductionCloseoutAuditExpectedStatus) || 'ready-for-feedback-closure-approval',
    postProductionCloseoutAuditInputs: inputs(
      receipt.postProductionCloseoutAuditInputs,
      CLOSEOUT_AUDIT_INPUTS,
    ),
  }
}

export const suppressedUntilApproved = (status: unknown): string =>
  `suppressed until lane execution plan is ready-for-approved-execution-plan with captured human approval; current status ${textOf(status) || 'unknown'}`

/** `plan` is the path of the plan's receipt, already quoted, or a placeholder for it. */
export const buildPostProductionExecutionResultCommand = (plan: string): string =>
  stepCommand(
    'lane-execution-result',
    `--execution-plan ${plan}`,
    '--merge-receipt <merge-receipt> --deploy-receipt <deploy-receipt> --canary-receipt <canary-receipt> --decision-trace-receipt <decision-trace-receipt>',
  )

export const buildPostProductionCloseoutAuditCommand = (plan: string): string =>
  stepCommand(
    'lane-closeout-audit',
    `--execution-plan ${plan}`,
    '--execution-result <lane-execution-result-receipt>',
  )
