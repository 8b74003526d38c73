/** The log of what reviewers decided on members' work. */
import { type Fields, finiteNumber } from '../../base/json/fields'
import { appendJsonLines, readJsonLinesFile } from '../../projects/ownFiles'
import { decisionsPath, lineOrNull } from './measurementFiles'

export const DECISION_ACTIONS = ['approve', 'revise', 'drop'] as const
export type DecisionAction = (typeof DECISION_ACTIONS)[number]

export interface Decision {
  at: string
  card_id: string
  member: string
  action: DecisionAction
  minutes_to_decide: number
  rework: boolean
  /** The engine and model that checked the work. */
  checked_by: string
  not_verified: string | null
}

/** An approval has to say. */
const REWORK_UNLESS_SAID = { approve: null, revise: true, drop: false }

/** Refuses the two ways in which the count of accepted work gets inflated. */
export async function appendDecision(root: string, input: Fields, options?: { now?: Date }) {
  const decision = buildDecision(input, options)
  if (decision.action === 'approve') {
    const rows = await readJsonLinesFile(decisionsPath(root))
    const earlier = rows.filter(row => row.card_id === decision.card_id).map(row => row.action)
    if (earlier.includes('approve')) fail('This card was already approved, so it cannot be accepted twice.')
    if (earlier.includes('revise') && !decision.rework)
      fail('This card was sent back earlier, so an approval of it needs rework set to true.')
  }
  await appendJsonLines(decisionsPath(root), [decision])
  return decision
}

/** Throws a sentence for the person who gave the input. */
export function buildDecision(input: Fields, { now = new Date() } = {}): Decision {
  const action =
    DECISION_ACTIONS.find(known => known === lineOrNull(input.action)?.toLowerCase()) ??
    fail(`The action must be one of: ${DECISION_ACTIONS.join(', ')}.`)
  return {
    at: now.toISOString(),
    card_id: lineOrNull(input.card_id, 120) ?? fail('A decision needs a card id.'),
    member: lineOrNull(input.member, 80) ?? fail('A decision needs the member whose work it covers.'),
    action,
    minutes_to_decide:
      minutesOf(input.minutes_to_decide) ?? fail('Minutes to decide must be a number of zero or more.'),
    rework: reworkOf(input.rework, action) ?? fail('Say whether the work needed rework: true or false.'),
    checked_by:
      lineOrNull(input.checked_by, 120) ??
      fail('Say which engine and model checked the work, for example "codex gpt-6.1-sol".'),
    not_verified: lineOrNull(input.not_verified, 400),
  }
}

function minutesOf(value: unknown): number | null {
  const minutes = finiteNumber(value) ?? -1
  return minutes < 0 ? null : Math.round(minutes * 100) / 100
}

function reworkOf(value: unknown, action: DecisionAction): boolean | null {
  const said = String(value ?? '')
  if (!said) return REWORK_UNLESS_SAID[action]
  if (/^(true|yes|y|1)$/i.test(said)) return true
  return /^(false|no|n|0)$/i.test(said) ? false : null
}

function fail(sentence: string): never {
  throw new Error(sentence)
}
