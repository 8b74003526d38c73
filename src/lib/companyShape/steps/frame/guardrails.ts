/** The parts of receipts that say what their step doesn't do. */

/** Comes after the step's mode in most receipts. */
export const AWAITS_A_HUMAN = { externalActionsAllowed: false, humanApprovalRequired: true } as const

const NO_PRODUCTION = ['does not dispatch deploy workflows', 'does not run live canaries']
const NO_FEEDBACK_CHANGE = 'does not resolve, close, delete, archive, or notify feedback'

export const CHANGES_NOTHING = ['does not merge PRs', ...NO_PRODUCTION, NO_FEEDBACK_CHANGE]
export const APPROVES_NOTHING = 'does not approve external actions'

/** For steps that only read the backend. */
export const PROBE_GUARDRAILS = [
  'read-only only',
  'does not merge PRs',
  ...NO_PRODUCTION,
  'does not resolve, close, delete, or archive feedback',
]

/** For steps that merge in a local worktree. */
export const CHANGES_NOTHING_REMOTE = [
  'does not push branches',
  'does not merge remote PRs',
  ...NO_PRODUCTION,
  NO_FEEDBACK_CHANGE,
]
export const FEEDBACK_COMES_LATER = 'feedback mutation remains a separate later human approval'
