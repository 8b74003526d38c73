/** The two commands that record a lane's way through production. They are shown only once its plan is approved. */
import { type Fields, textOf } from '../../base/json/fields'
import { shellQuote, stepCommand } from '../commands'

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

/** For an execution plan or an ask bundle. What its receipt already says wins over what is built here. */
export function postProductionFields(receipt: Fields, planReceiptPath: string | null) {
  const isReady = isApprovedPlan(receipt)
  const suppressed = `suppressed until lane execution plan is ready-for-approved-execution-plan with captured human approval; current status ${textOf(receipt.status) || 'unknown'}`
  const command = (recorded: unknown, built: string | null) =>
    isReady ? textOf(recorded) || built : suppressed
  const inputs = (recorded: unknown, usual: string[]): unknown[] =>
    Array.isArray(recorded) ? recorded : usual
  return {
    postProductionCommandsReady: isReady,
    postProductionCommandBlockers: isReady ? [] : [suppressed],
    postProductionExecutionResultCommand: command(
      receipt.postProductionExecutionResultCommand,
      buildPostProductionExecutionResultCommand(planReceiptPath),
    ),
    postProductionExecutionResultExpectedStatus:
      textOf(receipt.postProductionExecutionResultExpectedStatus) || 'complete',
    postProductionExecutionResultInputs: inputs(
      receipt.postProductionExecutionResultInputs,
      EXECUTION_RESULT_INPUTS,
    ),
    postProductionCloseoutAuditCommand: command(
      receipt.postProductionCloseoutAuditCommand,
      buildPostProductionCloseoutAuditCommand(planReceiptPath),
    ),
    postProductionCloseoutAuditExpectedStatus:
      textOf(receipt.postProductionCloseoutAuditExpectedStatus) || 'ready-for-feedback-closure-approval',
    postProductionCloseoutAuditInputs: inputs(
      receipt.postProductionCloseoutAuditInputs,
      CLOSEOUT_AUDIT_INPUTS,
    ),
  }
}

const planCommand = (step: string, placeholders: string) => (planReceiptPath: string | null) =>
  planReceiptPath ? stepCommand(step, `--execution-plan ${shellQuote(planReceiptPath)}`, placeholders) : null

const buildPostProductionExecutionResultCommand = planCommand(
  'lane-execution-result',
  '--merge-receipt <merge-receipt> --deploy-receipt <deploy-receipt> --canary-receipt <canary-receipt> --decision-trace-receipt <decision-trace-receipt>',
)

const buildPostProductionCloseoutAuditCommand = planCommand(
  'lane-closeout-audit',
  '--execution-result <lane-execution-result-receipt>',
)
