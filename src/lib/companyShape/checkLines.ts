/** Words for the checks that receipts record of the receipts before them. Pages may import this. */
import { type Fields, listOf, recordOf } from '../base/json/fields'
import { checkStatus } from '../tasks/review/authority/lineParts'
import type { Check } from '../tasks/review/authority/packet'

export const closeoutChecks = (audit: unknown): string => {
  const { executionPlan, executionResult, feedbackApproval, feedbackMutation } = recordOf(audit)
  return checkLines({
    plan: executionPlan,
    result: executionResult,
    'feedback approval': feedbackApproval,
    mutation: feedbackMutation,
  })
}

/** The checks for the parent's closeout review. */
export const parentInputChecks = (inputs: Fields): string =>
  checkLines({
    closeout: inputs.closeoutAudit,
    report: inputs.customerProofReport,
    'send approval': inputs.customerProofSendApproval,
    'send receipt': inputs.customerProofSend,
    consistency: inputs.consistency,
  })

/** Empty without a checklist. */
export const completionChecks = (checklist: unknown): string =>
  listOf(checklist)
    .slice(0, 3)
    .map(recordOf)
    .map(({ id, ok }) => `${id || 'check'}=${ok ? 'pass' : 'blocked'}`)
    .join('; ')

export function checkLine(label: string, check: unknown): string {
  const [blocker] = listOf(recordOf(check).blockers)
  return `${label}=${checkStatus(check as Check)}${blocker ? ` (${blocker})` : ''}`
}

const checkLines = (checks: Fields) =>
  Object.entries(checks)
    .map(([label, check]) => checkLine(label, check))
    .join('; ')
