/** The command lines that the status proposes, as texts for a person to paste: nothing here runs one. */
import { SOURCE_TASK } from './batch'

/** Such as `npm run feedback-batch:gate-refresh -- --require-ready`. The options are already quoted. */
export const stepCommand = (step: string, ...options: string[]): string =>
  [`npm run feedback-batch:${step}`, ...(options.length > 0 ? ['--', ...options] : [])].join(' ')

const BOUNDED_WAIT = '--attempts 3 --interval-ms 10000'

export const FEEDBACK_GATE_REFRESH_COMMAND = stepCommand('gate-refresh')
export const FEEDBACK_GATE_REQUIRE_READY_COMMAND = stepCommand('gate-refresh', '--require-ready')
export const FEEDBACK_LANE_ASK_BUNDLE_COMMAND = stepCommand('lane-ask-bundle', BOUNDED_WAIT)
export const FEEDBACK_POST_MERGE_PROOF_INVENTORY_COMMAND = stepCommand('post-merge-proof-inventory')
export const WAIT_STABLE_COMMAND = stepCommand('wait-stable', '--attempts 3')
export const STATUS_COMMAND = 'npm run company-shape:status'

export const LANE_ID_FORM = /^lane-[a-z\d-]+$/

/**
 * Quotes a text as one shell word. Uses double quotes, as the hub loop also understands those when it splits a command.
 */
export const quoteWhereNeeded = (word: string): string =>
  /^[\w@./:+-]+$/.test(word) ? word : doubleQuoted(word)

/** The id may come from a receipt, and so from anybody. */
export const laneOption = (laneId: string): string =>
  `--lane ${LANE_ID_FORM.test(laneId) ? laneId : doubleQuoted(laneId)}`

export const laneAskBundleCommand = (laneId?: string | null): string =>
  laneId ? stepCommand('lane-ask-bundle', laneOption(laneId), BOUNDED_WAIT) : FEEDBACK_LANE_ASK_BUNDLE_COMMAND

export const lanePacketCommand = (laneId: string): string => stepCommand('lane-packet', laneOption(laneId))

export const taskNoteCommand = (note: string): string =>
  `nuvro task note ${SOURCE_TASK} ${quoteWhereNeeded(note)}`

/** The options that tell a step which approval to capture. */
export const approvalOptions = (approvalText: string, resolver: string): string =>
  `--approval-text ${quoteWhereNeeded(approvalText)} --approval-source human --approval-ref ${resolver}`

// Puts "!" into single quotes: even with a backslash, an interactive shell would expand it from its history.
const doubleQuoted = (word: string) => `"${word.replace(/["\\$`]/g, '\\$&').replaceAll('!', `"'!'"`)}"`

/** A person's approval for the execution plan: its words, its source, and the reference to it. */
export const APPROVAL_OPTIONS = ['--approval-text', '--approval-source', '--approval-ref']
