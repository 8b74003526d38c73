/** How far the current company-shape batch has come, in a few lines for a prompt. */
import type { CompanyShapeStatus } from '../../../../types'
import { type Fields, listOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { closeoutChecks, completionChecks, parentInputChecks } from '../../../companyShape/checkLines'
import { lineOf, pairs } from '../../../tasks/review/authority/lineParts'
import { isApprovalReady, type Packet } from '../../../tasks/review/authority/packet'

type Status = CompanyShapeStatus | null | undefined

export function buildCommanderCompanyShapeSnapshot(status: Status): string {
  if (!status || status.error) return 'Company shape: status unavailable.'
  const parentInputs = status.latestParentCloseoutReview?.inputs
  const lines = Object.entries({
    'top blocker': status.topBlocker,
    'next human ask': status.nextHumanAsk,
    'lane decision': pairs({
      approve: textOf(currentCompanyShapeApprovalHandoff(status)?.approvalNoteCommand),
      hold: textOf(currentCompanyShapeHoldHandoff(status)?.holdNoteCommand),
      stop: textOf(currentCompanyShapeStopHandoff(status)?.stopNoteCommand),
    }),
    'mission checklist': missionChecklistLine(status.missionAudit),
    'lane closeout': status.latestLaneCloseoutAudit && closeoutChecks(status.latestLaneCloseoutAudit),
    'parent closeout inputs': isRecord(parentInputs) && parentInputChecks(parentInputs),
    'completion review': completionChecks(status.latestParentCompletionAudit?.reviewChecklist),
  }).flatMap(([label, line]) => (line ? `  ${label}: ${line}` : []))
  return [`Company shape: ${status.verdict || 'unknown'}.`, ...lines].join('\n')
}

export const companyShapeLaneApprovalReady = (status: Status): boolean =>
  Boolean(status && !status.error && isApprovalReady(status as Packet))

/** Null until the approval may be asked for. */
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
