/** What a person reads and hears while a child works and when it reports back. Codes, threads and ledgers stay out of it. */

import { unique } from '../../../base/lists'
import { collapseSpaces } from '../../../base/text/plainText'
import { anyOf } from '../../commands/commandWords'
import { joinParts } from '../../model/shared/text'
import { cutAtWord, TASK_CODE, withoutRawIds } from '../text'
import {
  type CommanderSupervisorBoundary,
  FOLLOW_UPS,
  missingProofTaskRef,
  proofLooksMissing,
} from './boundary'
import {
  buildCommanderCompletionSummary,
  labelledValue,
  OUTCOME_LABELS,
  plainLines,
  RISK_LABELS,
} from './completion'

type Boundary = Pick<CommanderSupervisorBoundary, 'decision' | 'text'>

const BACKSTAGE = anyOf('task|thread|worker|proof|receipt|ledger|supervisor|sidecar|commander')
const WILL_REPORT = 'I will report back here when it changes.'
const STANDINGS: [RegExp, readonly string[]][] = [
  [/needs you|human input|approval/, FOLLOW_UPS.ask],
  [/stopped|failed|error/, FOLLOW_UPS.stop],
  [/done|complete|proof ready|finished/, ['The result is ready here.', WILL_REPORT]],
  [/queued|waiting|pending/, ['The work is waiting for its next update.', WILL_REPORT]],
]

export function buildCommanderChildStateCard(
  child: Partial<Record<'intro' | 'action' | 'state' | 'next', string>>,
): string {
  const { intro, action, state, next } = child
  const phrases = joinParts([action, state, next], ' ').toLowerCase()
  const isPlain = intro && !BACKSTAGE.test(intro) && !TASK_CODE.test(intro)
  return [
    isPlain ? intro : 'I am on it. You can keep talking here while I work.',
    ...(STANDINGS.find(([words]) => words.test(phrases))?.[1] ?? [
      'The work is moving forward.',
      WILL_REPORT,
    ]),
  ].join('\n')
}

export function buildCommanderSupervisorCallbackCard({
  answer,
  boundary,
}: {
  answer: string
  boundary: Boundary
}): string {
  if (boundary.decision !== 'next') return boundary.text
  const { proof, next } = buildCommanderCompletionSummary(answer, boundary.decision)
  return buildPlainTaskCompletionUpdate({ output: answer, proof, next })
}

export function buildPlainTaskCompletionUpdate(
  work: Partial<Record<'output' | 'result' | 'proof' | 'next', string>>,
): string {
  const proof = cutAtWord(work.proof, 260)
  const lines = [
    proof ? FOLLOW_UPS.next[0] : 'The work finished.',
    supervisorOutcomeLine(work.output ?? '') || cutAtWord(work.result, 320),
    proof && `Exact proof: ${proof}`,
    work.next ? `Next: ${work.next}` : FOLLOW_UPS.next[1],
  ]
  return withoutRawIds(joinParts(lines, '\n'))
}

const HEADINGS = {
  next: 'Proof update from',
  ask: 'Needs input on',
  stop: 'Work stopped on',
  wait: 'Proof still missing for',
}

export const commanderSupervisorUpdateHeading = (
  taskRef: string,
  { decision }: Pick<Boundary, 'decision'>,
): string => `${HEADINGS[decision]} ${taskRef}`

export function commanderSupervisorSpokenUpdate(taskRef: string, answer: string, boundary: Boundary): string {
  const { speech } = buildCommanderCompletionSummary(answer, boundary.decision)
  const { ask } = supervisorApprovalAsk(answer, boundary)
  const words = speech || ask || collapseSpaces(boundary.text)
  return withoutRawIds(`${commanderSupervisorUpdateHeading(taskRef, boundary)}. ${words}`)
}

export function supervisorProofLine(answer: string, { decision }: Pick<Boundary, 'decision'>): string {
  const text = collapseSpaces(answer)
  if (decision === 'wait' && proofLooksMissing(answer)) {
    const reference = missingProofTaskRef(answer)
    const receipts = unique(text.match(/\bnuvro\/runs\/[\w./-]*\w/g) ?? []).slice(0, 3)
    const missing = reference
      ? `Missing proof: ${reference} has no task-specific receipt yet.`
      : 'Missing proof: no task-specific receipt is visible yet.'
    return receipts.length > 0 ? `${missing} Receipts found: ${receipts.join(', ')}.` : missing
  }
  const exact = /Exact proof:(?:\*\*)?(.*)/i.exec(text)?.[1]
  if (exact) return `Exact proof: ${cutAtWord(exact, 180)}`
  return cutAtWord(text, 180) || (decision === 'next' ? 'proof received' : 'none yet')
}

const NO_OUTCOME =
  /^(?:```|(?:thinking|analysis|reasoning|tool|command|owner|status|thread|ledger|supervisor|sidecar|options|decision)\b|(?:exact proof|proof|verified|receipt|risk|caveat|next move|next)\s*[:-]|(?:my|next|final) decision\b|(?:next|wait|ask|stop)\W*$)/i

export const supervisorOutcomeLine = (answer: string): string =>
  labelledValue(answer, [`(?:${OUTCOME_LABELS.join('|')})`]) ||
  plainLines(answer)
    .filter(line => !NO_OUTCOME.test(line))
    .slice(-2)
    .map(line => cutAtWord(line, 160))
    .join(' ')

/** What a worker asks, with the choices above it, in its own markdown. */
export const supervisorQuestion = (answer: string): string =>
  answer
    .split('\n')
    .filter(line => !plainLines(line).some(words => NO_OUTCOME.test(words)))
    .slice(-16)
    .join('\n')
    .trim()

const ASKS_APPROVAL = anyOf(
  'needs (?:input|you)|human (?:input|approval)|approval required|approval_status|pending (?:approval|human)',
  'accept|approve|revise|revision',
)

export function supervisorApprovalAsk(answer: string, boundary: Pick<Boundary, 'decision'>) {
  if (boundary.decision !== 'ask' || !ASKS_APPROVAL.test(collapseSpaces(answer)))
    return { required: false, ask: '', proof: '', risk: '' }
  return {
    required: true,
    ask: 'Accept or approve this result here, or reply with the correction.',
    proof: supervisorProofLine(answer, boundary),
    risk: labelledValue(answer, RISK_LABELS),
  }
}
