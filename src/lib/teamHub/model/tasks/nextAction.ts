/** One line on what comes next for a task, read from its review or from what its supervisor wrote. */
import type { TaskProjectionTask } from '../../../../types'
import { textOf, trimmedTextOf } from '../../../base/json/fields'
import { humanizeSlug, joinParts, normalizeTaskStatus } from '../shared/text'
import { recordsIn } from './taskFacts'

const STATED_DECISION = /supervisor decision:\s*(next|wait|ask|stop)\b/i
const EXACT_PROOF = /\bexact proof:/i

/** Each finds the task whose proof a line calls missing. */
const MISSING_PROOF = [
  /\bno[^\S\r\n]+([a-z]+-\d+)-specific receipt exists/i,
  /\b([a-z]+-\d+)\b.{0,120}no[^\S\r\n]+review[^\S\r\n]+proof/i,
  /\b([a-z]+-\d+)\b.{0,120}\b(?:missing|without|lacks?|absent|not found|not present)\b.{0,80}\b(?:proof|receipt)\b/i,
]

export function taskNextAction(task: TaskProjectionTask): string | undefined {
  if (task.review?.next_task) return `Next: ${task.review.next_task}`
  const decision = taskSupervisorDecisionLine(task)
  if (decision) return decision
  const verify = trimmedTextOf(task.metadata?.verify)
  if (verify) return `Verifier: ${verify}`
  return task.latest_event_type
    ? `Last event: ${humanizeSlug(normalizeTaskStatus(task.latest_event_type))}`
    : undefined
}

function taskSupervisorDecisionLine(task: TaskProjectionTask): string {
  const messages = recordsIn(task.messages)
  const text = joinParts(
    messages.map(message => textOf(message.content)),
    '\n',
  )
  const decision =
    messages.findLast(message => message.meta?.supervisorDecision)?.meta?.supervisorDecision ??
    STATED_DECISION.exec(text)?.[1]?.toLowerCase()
  const hasProof = EXACT_PROOF.test(text)
  const unproved = MISSING_PROOF.find(pattern => pattern.test(text))?.exec(text)?.[1]

  if (unproved) return `Proof missing: ${unproved}; decision ${decision ?? (hasProof ? 'next' : 'wait')}`
  if (hasProof) return `Proof returned; decision ${decision ?? 'next'}`
  return decision ? `Supervisor decision: ${decision}` : ''
}
