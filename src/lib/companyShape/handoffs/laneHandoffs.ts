/** Tells the person the exact words to approve, hold or stop a lane, and the command that then records them. */

import { MINUTE_MS } from '../../base/durations'
import {
  LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS,
  REVIEW_INBOX_FEEDBACK_BATCH_ITEM_ID,
  SOURCE_TASK,
} from '../batch'
import { approvalOptions, laneAskBundleCommand, laneOption, stepCommand, taskNoteCommand } from '../commands'

type LaneId = string | null | undefined

export const LATEST_HUMAN_APPROVAL_REF = 'latest-human-approval'
export const APPROVAL_REF_TEMPLATE = `task:${SOURCE_TASK}:v<version-returned-by-task-note>`

const MAX_AGE_MINUTES = Math.round(LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS / MINUTE_MS)
const APPROVES_NOTHING = 'does not approve production or feedback mutation.'

export const laneApprovalText = (laneId: string): string => `Approve ${actionsFor(laneId)} only.`

export const laneApprovalNoteText = (laneId: string): string => `Human approval: ${laneApprovalText(laneId)}`

/** The name by which a step finds the newest exact note, and the note's longest age. */
export const approvalResolver = (approvalRefResolver: string) => ({
  approvalRefResolver,
  approvalRefResolverMaxAgeMs: LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS,
  approvalRefResolverMaxAgeMinutes: MAX_AGE_MINUTES,
})

export const captureApprovalCommand = (laneId: string): string =>
  stepCommand(
    'lane-ask-bundle',
    laneOption(laneId),
    approvalOptions(laneApprovalText(laneId), LATEST_HUMAN_APPROVAL_REF),
  )

export function buildLaneHumanApprovalHandoff(laneId: LaneId) {
  if (!laneId) return null
  const approvalNoteText = laneApprovalNoteText(laneId)
  return {
    sourceTask: SOURCE_TASK,
    approvalText: laneApprovalText(laneId),
    approvalNoteText,
    approvalNoteCommand: taskNoteCommand(approvalNoteText),
    approvalRefTemplate: APPROVAL_REF_TEMPLATE,
    ...approvalResolver(LATEST_HUMAN_APPROVAL_REF),
    approvalRefResolverFreshness: resolverFreshness('approval'),
    nextCommandAfterTaskNote: captureApprovalCommand(laneId),
    guardrail: `Only a recent human approval note containing the exact approval text can supply this ref; the bundle ${APPROVES_NOTHING}`,
  }
}

export function buildLaneHumanHoldHandoff(laneId: LaneId) {
  const holdText = `Hold ${actionsFor(laneId)}.`
  const holdNoteText = `Human hold: ${holdText}`
  return {
    sourceTask: SOURCE_TASK,
    holdText,
    holdNoteText,
    holdNoteCommand: taskNoteCommand(holdNoteText),
    ...decisionReceipt('hold'),
    nextCommandAfterHold: laneAskBundleCommand(laneId),
    guardrail: `Only a recent exact Human hold note can supply this ref; it records the decision in task truth only and ${APPROVES_NOTHING}`,
  }
}

export function buildLaneHumanStopHandoff(laneId: LaneId) {
  const stopText = `Stop ${actionsFor(laneId)}.`
  const stopNoteText = `Human stop: ${stopText}`
  return {
    sourceTask: SOURCE_TASK,
    stopText,
    stopNoteText,
    stopNoteCommand: taskNoteCommand(stopNoteText),
    ...decisionReceipt('stop'),
    guardrail: `Only a recent exact Human stop note can supply this ref; it records the terminal decision in task truth only and ${APPROVES_NOTHING}`,
  }
}

const actionsFor = (laneId: LaneId) =>
  `controlled merge/deploy/live canary for ${laneId || 'the current split-lane approval window'}`

const resolverFreshness = (decision: string) =>
  `The latest-human-${decision} resolver only accepts an exact Human ${decision} note while it is less than ${MAX_AGE_MINUTES} minutes old.`

const decisionReceipt = (decision: 'hold' | 'stop') => ({
  decisionRefResolver: `latest-human-${decision}`,
  decisionRefResolverMaxAgeMs: LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS,
  decisionRefResolverMaxAgeMinutes: MAX_AGE_MINUTES,
  decisionRefResolverFreshness: resolverFreshness(decision),
  decisionReceiptCommand: `npm run review-inbox:decision-receipt -- --item ${REVIEW_INBOX_FEEDBACK_BATCH_ITEM_ID} --decision ${decision} --decision-ref latest-human-${decision}`,
})
