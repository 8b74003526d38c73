/** Reads one decision from its markdown. People and tools write these files; the application never does. */
import type { ReviewInboxItem } from '../../../types'
import { markdownSection } from '../../base/text/markdownSection'
import { describeReviewInboxStatus } from './inboxStatus'

const DECISION_TYPES = /\b(?:approve|hold|stop|reject|clarify|delegate|fund|grant access|accept proof)\b/g

/** The text in an effect's section, and the rule for it. */
const GUARDS = {
  approve: [
    'latest-human-approval ref within 10 minutes of the exact human approval note',
    'latest-human-approval expires 10 minutes after the exact Human approval note.',
  ],
  hold: [
    'exact human hold note',
    'Hold decisions must be recorded with the exact Human hold task note from company-shape:brief.',
  ],
  stop: [
    'exact human stop note',
    'Stop decisions must be recorded with the exact Human stop task note from company-shape:brief before closing this packet.',
  ],
} as const

/** `path` is relative to the project. */
export function parseReviewInboxItem(markdown: string, path: string): ReviewInboxItem {
  const lines = markdown.split(/\r?\n/)
  const meta = (key: string) => valuesOf(lines, new RegExp(`^> ${key}:(.*)`))[0] ?? ''
  const section = (heading: string) => markdownSection(markdown, heading)
  const trimmedLines = (heading: string) =>
    section(heading)
      .split('\n')
      .map(line => line.trim())
  const entries = (heading: string) => valuesOf(trimmedLines(heading), /^[-*]\s(.*)/)

  const statusRaw = meta('status') || 'unknown'
  const statusInfo = describeReviewInboxStatus(statusRaw)
  const recordedApproval = section('Recorded Approval')
  const recorded = (label: string) =>
    (valuesOf(recordedApproval.split('\n'), new RegExp(`^-\\s+${label}:(.*)`, 'i'))[0] ?? '')
      .replace(/^`|`$/g, '')
      .trim()

  return {
    id: meta('id'),
    status: statusInfo.status,
    statusRaw,
    statusInfo,
    isApprovalReferenceable: statusInfo.isApprovalReferenceable,
    sourceTask: meta('source_task'),
    created: meta('created') || null,
    title: valuesOf(lines, /^#\s(.*)/)[0] ?? '',
    path,
    decisionNeeded: section('Decision Needed'),
    decisionTypes: [...new Set(section('Decision Type').toLowerCase().match(DECISION_TYPES))].sort(),
    recommendation: section('Recommendation'),
    whyHumanNeeded: section('Why Human Is Needed'),
    proofRefs: entries('Proof Refs'),
    risks: entries('Risk'),
    approveEffect: section('Approve Effect'),
    approvalGuard: guardOf(section('Approve Effect'), GUARDS.approve),
    recordedApproval,
    recordedApprovalText: recorded('Approval text'),
    recordedApprovalRef: recorded('Approval ref'),
    recordedApprovalSource: recorded('Approval source'),
    recordedApprovalExecutionPlanReceipt: recorded('Execution plan receipt'),
    holdEffect: section('Hold Effect'),
    holdGuard: guardOf(section('Hold Effect'), GUARDS.hold),
    stopEffect: section('Stop Effect'),
    stopGuard: guardOf(section('Stop Effect'), GUARDS.stop),
    rollback: section('Rollback'),
    requiredReceipts: entries('Required Receipts'),
    liveCanaryChecklist: trimmedLines('Live Canary Checklist').filter(line => /\[\s*\]/.test(line)),
    userFacingAsk: section('User-Facing Ask'),
  }
}

/** The pattern's group in each line, without empty ones. */
const valuesOf = (lines: string[], pattern: RegExp): string[] =>
  lines.flatMap(line => pattern.exec(line)?.[1]?.trim() || [])

const guardOf = (effect: string, [sign, guard]: readonly [string, string]): string =>
  effect.replace(/\s+/g, ' ').toLowerCase().includes(sign) ? guard : ''
