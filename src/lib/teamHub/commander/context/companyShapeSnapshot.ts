/** How far the current company-shape batch has come, in a few lines for a prompt. */
import type { CompanyShapeStatus } from '../../../../types'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { checkStatus, lineOf, pairs } from '../../../tasks/review/authority/lineParts'
import { type Check, isApprovalReady, type Packet } from '../../../tasks/review/authority/packet'

type Status = CompanyShapeStatus | null | undefined

export function buildCommanderCompanyShapeSnapshot(status: Status): string {
  if (!status || status.error) return 'Company shape: status unavailable.'
  const lines = Object.entries({
    'top blocker': status.topBlocker,
    'next human ask': status.nextHumanAsk,
    'lane decision': pairs({
      approve: textOf(currentCompanyShapeApprovalHandoff(status)?.approvalNoteCommand),
      hold: textOf(currentCompanyShapeHoldHandoff(status)?.holdNoteCommand),
      stop: textOf(currentCompanyShapeStopHandoff(status)?.stopNoteCommand),
    }),
    'mission checklist': missionChecklistLine(status.missionAudit),
    'lane closeout': laneCloseoutLine(status.latestLaneCloseoutAudit),
    'parent closeout inputs': closeoutInputsLine(status.latestParentCloseoutReview?.inputs),
    'completion review': completionReviewLine(status.latestParentCompletionAudit),
  }).flatMap(([label, line]) => (line ? `  ${label}: ${line}` : []))
  return [`Company shape: ${status.verdict || 'unknown'}.`, ...lines].join('\n')
}

export const companyShapeLaneApprovalReady = (status: Status): boolean =>
  Boolean(status && !status.error && isApprovalReady(status as Packet))

/** There is none to offer until the approval may be asked for. */
const handoff =
  (name: string) =>
  (status: Status): Fields | null => {
    const found = status?.currentLaneDecisionHandoff?.[name] ?? status?.latestLaneAskBundle?.[name]
    return companyShapeLaneApprovalReady(status) && isRecord(found) ? found : null
  }
export const currentCompanyShapeApprovalHandoff = handoff('humanApprovalHandoff')
export const currentCompanyShapeHoldHandoff = handoff('humanHoldHandoff')
export const currentCompanyShapeStopHandoff = handoff('humanStopHandoff')

const first = (list: unknown) => textOf(listOf(list)[0])

const checkLines = (checks: Fields) =>
  lineOf(
    ...Object.entries(checks).map(([label, check]) => {
      const blocker = first(recordOf(check).blockers)
      return `${label}=${checkStatus(check as Check)}${blocker && ` (${blocker})`}`
    }),
  )

const laneCloseoutLine = (audit?: Fields | null) =>
  audit &&
  checkLines({
    plan: audit.executionPlan,
    result: audit.executionResult,
    'feedback approval': audit.feedbackApproval,
    mutation: audit.feedbackMutation,
  })

function closeoutInputsLine(inputs: unknown): string {
  if (!isRecord(inputs)) return ''
  const { valid, blockers } = recordOf(inputs.consistency)
  return checkLines({
    closeout: inputs.closeoutAudit,
    report: inputs.customerProofReport,
    'send approval': inputs.customerProofSendApproval,
    'send receipt': inputs.customerProofSend,
    consistency: inputs.consistency && { valid: Boolean(valid), blockers },
  })
}

function missionChecklistLine(audit?: Fields): string {
  const checklist = listOf(audit?.promptToArtifactChecklist).filter(isRecord)
  const item = checklist.find(({ satisfied }) => !satisfied) ?? checklist[0]
  if (!item) return ''
  return lineOf(
    `${item.id}: ${item.satisfied ? 'done' : 'missing'}`,
    pairs({
      artifact: first(item.artifacts) || 'none',
      command: first(item.commands) || 'none',
      missing: first(item.missing) || 'none',
    }),
  )
}

const completionReviewLine = (audit?: Fields) =>
  lineOf(
    ...listOf(audit?.reviewChecklist)
      .slice(0, 3)
      .map(recordOf)
      .map(({ id, ok }) => `${id || 'check'}=${ok ? 'pass' : 'blocked'}`),
  )
