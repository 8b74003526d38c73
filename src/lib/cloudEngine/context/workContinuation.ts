/** Carries unfinished work, and the person's approval of it, from one turn of a chat to the next. */
import type { ChatTurnText, ServerTurnOption } from '../../../types'
import { listOf, recordOf } from '../../base/json/fields'

const HOLD =
  /\b(?:don't|dont|do not|never|no|stop|wait|hold off(?: on)?|before you)\s+(?:\w+\s+){0,2}(?:push|commit|ship|merge|edit|change)/i
const EXPLICIT_ASK = /\b(?:push|commit|ship it|merge it|open a pr|open a pull request)\b/i
const GO_AHEAD =
  /^(?:ok(?:ay)?[, ]+)?(?:please[, ]+)?(?:just\s+)?(?:yes|yep|yeah|go|do it|continue|proceed|finish|write it|make (?:the|that) (?:edit|change)|push|ship|commit)\b/i
const LONGEST_GO_AHEAD = 60
const OFFERS_CHANGE = /\b(?:push|commit|edit|change|fix|write)\b/i

/** After a restart only the reply itself tells that it was cut short. */
const TELLS_OF_LIMIT = /\b(?:tool budget|step limit|ran out of (?:steps|budget|tool calls)|ran out before)\b/i

const STOPPED_LINES = [
  'Your last turn in this chat hit its step limit before the work was done. Your last reply says what you found and what was left.',
  'Do not read again what you already read. Start at the first step not done and finish it in this turn.',
]
const APPROVED_LINES = [
  'The person already asked for this change. That is the approval: make the edit, run the check, commit only the files you changed, and push when they asked for a push.',
  'Do not ask again and do not stop to show a diff first. Stop and ask only if a check fails, the push is rejected, or the change would delete or overwrite work that is not yours.',
]

export function nuvro2TurnStoppedOnBudget(receipt: unknown): boolean {
  const { stop_reason, failures, score_details } = recordOf(receipt)
  const details = recordOf(score_details)
  return (
    stop_reason === 'tripwire:max_turns' ||
    stop_reason === 'tripwire:wall_clock' ||
    details.turns_exhausted === true ||
    details.fast_turn_budget_exceeded === true ||
    listOf(Array.isArray(failures) ? failures : details.failures).some(
      failure => failure === 'max_turns_exhausted' || failure === 'fast_turn_budget_exceeded',
    )
  )
}

/** The message is itself the approval of a change. A bare yes is one only when a change was offered. */
export function nuvro2MessageAuthorizesWork(message: string, previous: readonly ChatTurnText[]): boolean {
  const words = message.trim()
  if (HOLD.test(words)) return false
  if (EXPLICIT_ASK.test(words)) return true
  return words.length <= LONGEST_GO_AHEAD && GO_AHEAD.test(words) && OFFERS_CHANGE.test(lastReply(previous))
}

export function buildNuvro2WorkContinuationBlock({
  message,
  previousMessages,
  lastTurnStopped = false,
}: {
  message: string
  previousMessages: readonly ChatTurnText[]
  lastTurnStopped?: boolean
}): string {
  const lines = [
    ...(lastTurnStopped || TELLS_OF_LIMIT.test(lastReply(previousMessages)) ? STOPPED_LINES : []),
    ...(nuvro2MessageAuthorizesWork(message, previousMessages) ? APPROVED_LINES : []),
  ]
  if (lines.length === 0) return ''
  const advice = 'Use few steps: batch reads, then write.'
  return ['<nuvro_work_in_progress>', ...lines, advice, '</nuvro_work_in_progress>'].join('\n')
}

/** How a reply that ran out of steps ends. The option's message is no go-ahead, so it never approves a push. */
export function nuvro2StepLimitEnding(receipt: unknown): { line: string; option: ServerTurnOption } | null {
  if (!nuvro2TurnStoppedOnBudget(receipt)) return null
  return {
    line: 'I ran out of steps before finishing. Tap Continue and I will pick up where I stopped.',
    option: {
      id: 'continue',
      label: 'Continue',
      message: 'Pick up where you stopped and finish the work.',
      kind: 'talk',
    },
  }
}

/** The conversations whose last turn ran out of steps. */
export function createNuvro2BudgetStopMemory(limit = 200) {
  const stopped = new Set<string>()
  return {
    remember(conversation: string, receipt: unknown): void {
      stopped.delete(conversation)
      if (conversation && nuvro2TurnStoppedOnBudget(receipt)) stopped.add(conversation)
      for (const oldest of stopped) if (stopped.size > limit) stopped.delete(oldest)
    },
    stopped: (conversation: string): boolean => stopped.has(conversation),
  }
}

const lastReply = (messages: readonly ChatTurnText[]): string =>
  messages.findLast(({ role }) => role === 'assistant')?.content ?? ''
