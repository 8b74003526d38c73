/** Every child run ends at a boundary, with one decision. It is judged from the run's status and its own words. */
import { anyOf } from '../../commands/commandWords'
import { joinParts } from '../../model/shared/text'

export type SupervisorDecision = 'next' | 'wait' | 'ask' | 'stop'

export interface CommanderSupervisorBoundary {
  decision: SupervisorDecision
  reason: string
  /** Safe side work, or empty. */
  sidecar: string
  text: string
}

const FAILURE = 'failed|error|stopped|cancell?ed'
const MENDED = '(?:fixed|repaired|resolved|removed|handled|added|wrote|improved|updated|changed|translated)'
/** "0 failed", "no errors" and "failed: 0" tell of success, and so do "fixed the login error" and "failed at first". */
const NO_FAILURE = new RegExp(
  `\\b(?:0|zero|no|none|nothing|not|never|without)(?: (?:any|an|a|tests?|checks?|has|have|was|were))* (?:${FAILURE}|errors|failures?)\\b` +
    `|\\b(?:${FAILURE})(?: ?[:=] ?)(?:0|none|false|null)\\b|\\berror-free\\b` +
    `|\\b${MENDED} (?:(?!(?:and|but|however|then|though|yet)\\b)\\w+ ){0,6}(?:${FAILURE}|errors)\\b` +
    `|\\b(?:${FAILURE}) (?:at first|earlier|initially)\\b|\\binitially (?:${FAILURE})\\b`,
  'g',
)
const FAILED = anyOf(FAILURE)
const NEEDS_HUMAN = anyOf('blocked|needs_user|needs you|needs-human|approval|required|permission')
const FINISHED = anyOf('done|completed?|reviewed|passed')
const PROVES = /\b(?:exact proof|receipt|verified|passed)\b|\bproof\s*:/

const REASONS = {
  next: 'proof boundary closed; choose the next finite goal or wait for mission signal',
  ask: 'child run needs human input; preserve the gate and run only safe independent sidecar work',
  stop: 'child run stopped or failed; do not replace the goal without repair',
  wait: 'child run is still resolving or proof is not visible yet',
}
const PROOF_MISSING =
  'task-specific proof is missing; keep watching or ask for proof instead of replacing the goal'

/** A question at the end waits for an answer. After proof it only offers to do more. */
const ASKS = /\?[\s*_)"”]*$/
/** An offer at the end of finished work, such as "Anything else?", is no question; "Want me to send it?" is one. */
const OFFERS =
  /\b(?:done|finished|completed?|ready)\b.*\b(?:anything (?:else|more)|also)\b[^.!?\n]*\?[\s*_)"”]*$/is

const DECIDES = '[\\W_]*(next|wait|ask|stop)\\b'
/** Also as a heading with the word below it. Repeating all four decides nothing. */
const STATED = new RegExp(
  `^[\\W_]*(?:(?:my|the|next|final|supervisor) )*decision\\b[\\W_]*(?:is\\b)?${DECIDES}(?!\\W*(?:next|wait|ask|stop|or)\\b)`,
  'gim',
)
const LAST_WORD = new RegExp(`\\n${DECIDES}[\\W_]*$`, 'i')

/** The decision with which every worker is asked to end. It knows best whether "the stopped timer" is a failure. */
function statedDecision(answer: string): SupervisorDecision | undefined {
  const stated = [...answer.matchAll(STATED)].at(-1) ?? LAST_WORD.exec(answer)
  return stated?.[1]?.toLowerCase() as SupervisorDecision | undefined
}

export function evaluateCommanderSupervisorBoundary(run: {
  status?: string
  proof?: string
  body?: string
  error?: string
}): CommanderSupervisorBoundary {
  const status = run.status?.toLowerCase() ?? ''
  const answer = joinParts([run.proof, run.body, run.error], '\n').toLowerCase()
  const both = `${status}\n${answer}`.replace(NO_FAILURE, '')
  // After a failure, a stop or a question the words may not say so.
  const hasEndedWell = !run.error && !FAILED.test(status) && !NEEDS_HUMAN.test(status)
  const stated = hasEndedWell ? statedDecision(run.body ?? '') : undefined
  const isProofMissing = !stated && proofLooksMissing(both)
  const body = run.body ?? ''
  const asks = hasEndedWell && !PROVES.test(answer) && ASKS.test(body) && !OFFERS.test(body)
  const rules: [unknown, SupervisorDecision][] = [
    [stated, stated!],
    [asks, 'ask'],
    [run.error || FAILED.test(both), 'stop'],
    [isProofMissing, 'wait'],
    [NEEDS_HUMAN.test(both), 'ask'],
    [FINISHED.test(status) || run.proof || PROVES.test(answer), 'next'],
  ]
  const decision = rules.find(([holds]) => holds)?.[1] ?? 'wait'
  const reason = isProofMissing && decision === 'wait' ? PROOF_MISSING : REASONS[decision]
  // Side work costs a turn, and a mere question mark is no reason for it.
  const isOnlyQuestion = !stated && decision === 'ask' && !NEEDS_HUMAN.test(both)
  const sidecar = isProofMissing || isOnlyQuestion ? '' : supervisorSidecarLine(decision, answer)
  return { decision, reason, sidecar, text: supervisorDecisionFollowUp(decision) }
}

// A dot matches no line break, so `{0,90}` stays within a line.
const LACK = '\\b(?:no|missing|without|lacks?|absent|not found|not present)\\b'
const PROOF = '\\b(?:proof|receipt)\\b'
const NOT_THERE =
  "\\b(?:no|missing|without|absent|not found|not present|does(?: not|n't) exist|exists? false)\\b"
const MISSING = new RegExp(
  `${LACK}.{0,90}${PROOF}|${PROOF}.{0,90}${NOT_THERE}|\\bno\\s+[\\w-]+-specific receipt exists`,
  'i',
)

export const proofLooksMissing = (text: string): boolean => MISSING.test(text)

const REFERENCE = '\\b([a-z]+-\\d+)\\b'
const MISSING_FOR = [
  `\\bno ${REFERENCE}-specific receipt exists`,
  `${REFERENCE}.{0,120}\\bno review proof`,
  `${REFERENCE}.{0,120}${LACK}.{0,80}${PROOF}`,
].map(form => new RegExp(form, 'i'))

export const missingProofTaskRef = (text: string): string =>
  MISSING_FOR.map(form => form.exec(text)?.[1]).find(Boolean) ?? ''

/** The team's loop looks for this lead-in in a task's notes. */
export function supervisorSidecarLine(decision: string, answer: string): string {
  if (decision === 'wait')
    return 'Sidecar while waiting: watch for proof, refresh task truth, and prepare the next safe review step without creating duplicate work.'
  if (decision !== 'ask') return ''
  if (anyOf('receipt|proof|test|verify|validation|passed|failed').test(answer))
    return 'Sidecar while waiting: verify the existing proof/receipt chain and prepare a no-side-effect next-lane plan; do not touch the blocked surface.'
  return anyOf('external|send|text|email|slack|approval|permission|purchase|secret|login').test(answer)
    ? 'Sidecar while waiting: prepare the exact approval packet and run read-only readiness checks; do not send, buy, log in, or mutate external state.'
    : 'Sidecar while waiting: review task truth, clean the proof summary, and prepare one safe next-lane plan without assuming the human answer.'
}

/** The state of the work, and what follows. */
export const FOLLOW_UPS = {
  next: ['The work finished with proof.', 'I am ready for the next step.'],
  ask: ['The work needs your input before it can continue.', 'Reply here with your decision.'],
  stop: ['The work stopped before finishing.', 'I will keep the result here so we can repair it.'],
  wait: ['Still waiting on the work to finish.', "I'll check again shortly."],
} as const

export const supervisorDecisionFollowUp = (decision: SupervisorDecision): string =>
  FOLLOW_UPS[decision].join('\n')
