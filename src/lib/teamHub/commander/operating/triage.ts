/** Whether a line is work for the board or talk for the chat. In doubt it is talk: a task starts an engine. */

import { BUG, TASK_LEAD_IN } from '../../commands/commandWords'
import { parseTeamHubGoalCommand } from '../../commands/goalCommand'
import type { TeamHubCommandIntent } from '../../model/types'
import { commandForm } from '../text'
import * as words from './vocabulary'

export interface OperatingCommandTriage {
  /** `ask` needs a detail from the person; `answer` only talks. */
  mode: 'delegate' | 'ask' | 'answer'
  createsTask: boolean
  reason: string
  assistant: string
}

const ANSWERS: Record<string, string> = {
  empty_input: 'I am here. Drop the thought, question, or next move.',
  small_talk: 'I am here. Keep talking; I will hold ideas here and only put real work on the board.',
  status_or_check_in:
    'I am here. The active child threads are below; ask about one and I will help you decide what needs attention.',
  flow_talk: 'Got it. I am keeping this in Nuvro chat, not putting it on the task board.',
  inspiration_capture: 'Got it. I am holding that as inspiration here, separate from the task board.',
}
const QUESTIONS: Record<string, string> = {
  underspecified_work: 'Give me one target and the outcome you want, and I will spin it into the right lane.',
  task_needs_done_condition: 'I can make that a task. What should be true when it is done?',
  task_needs_scope:
    'I can make that a task. Should this focus on external action confirmations, background task completion updates, or both?',
  external_send_needs_exact_text:
    'What should the exact text be? I need the message approved before I create a send task.',
  continue_needs_target:
    'There is nothing running to continue. Tell me the goal or task to pick up and I will start it.',
}
const WORK = ['work_request', 'continue_active_work']

export const operatingCommandReply = (reason: string): string =>
  ANSWERS[reason] ??
  QUESTIONS[reason] ??
  'Got it. I will keep that in this Commander chat; say the next move when you want me to delegate it.'

export const triageOperatingCommand = (text: string, intent: TeamHubCommandIntent): OperatingCommandTriage =>
  triageFor(reasonFor(text, intent))

export function triageFor(reason: string): OperatingCommandTriage {
  const createsTask = WORK.includes(reason)
  const mode = createsTask ? 'delegate' : reason in QUESTIONS ? 'ask' : 'answer'
  return { mode, createsTask, reason, assistant: operatingCommandReply(reason) }
}

const SMALL_TALK = /^(?:ok|okay|cool|nice|great|go ahead)(?:,? (?:there|commander|nuvro))?$/
const GREETING =
  /^(?:hi|hey|hello|yo|gm|good (?:morning|evening|night)|thanks|thank you|how are you|are you there)(?:,? (?:there|commander|nuvro))?$/
export const isGreeting = (text: string): boolean => GREETING.test(commandForm(text))

/** Polite words before an order. */
export const POLITE =
  /^(?:(?:please|kindly|ok|okay|hey|now|then|also|first|just|quickly|go ahead and|keep going and|go|(?:can|could|would|will) (?:you|we)|let['’]?s|(?:i|we) (?:need|want)(?: you)? to|(?:i|we)(?:['’]d| would) like(?: you)? to),? )+/i
const QUESTION =
  /^(?:what|why|how|when|where|who|which|is|are|was|were|did|does|has|have|should|do (?:you|i|we))\b/
const REFUSAL = /^(?:no\b|never\b|do not\b|don['’]?t\b)/
/** With a word of status these ask for it; other verbs order work, as in "fix the blocked page". */
const LOOKS = /^(?:check|find|read|summarize|open|update me)\b/
const TASK_ORDER = new RegExp(`${TASK_LEAD_IN}\\s*(?:(?:to|for|about)\\b)?(.*)`)

function reasonFor(text: string, intent: TeamHubCommandIntent): string {
  const line = commandForm(text)
  const order = line.replace(POLITE, '')
  if (!text.trim()) return 'empty_input'
  if (words.isContinueWorkCommand(text)) return 'continue_active_work'
  if (isGreeting(text) || SMALL_TALK.test(line)) return 'small_talk'
  if (parseTeamHubGoalCommand(text)) return 'work_request'

  const subject = TASK_ORDER.exec(order)?.[1]?.trim()
  if (subject !== undefined) return reasonForTaskOrder(subject)
  if (/^make (?:it|this|that) a (?:task|ticket)$/.test(order)) return 'task_needs_done_condition'
  if (REFUSAL.test(order)) return 'flow_talk'
  if (words.externalSendNeedsExactText(text)) return 'external_send_needs_exact_text'
  if (words.isExternalSendRequest(text) && !QUESTION.test(order)) return 'work_request'

  const isOrder = words.isOrder(order)
  if (words.isStatusCheckIn(line) && (!isOrder || LOOKS.test(order))) return 'status_or_check_in'
  if (QUESTION.test(order)) return 'flow_talk'
  if (words.isVoiceDesktopActionCommand(text) || words.isImageGenerationCommand(text)) return 'work_request'
  if (isOrder) {
    const target = order.split(' ').slice(1)
    const isVague = target.every(word =>
      /^(?:it|this|that|the|up|out|over|into|things?|stuff|something|better|please|now)$/.test(word),
    )
    return isVague ? 'underspecified_work' : 'work_request'
  }
  if (intent.kind === 'inspiration') return 'inspiration_capture'
  if (intent.kind === 'task' && BUG.test(text)) return 'work_request'
  // "The release went well" names work, but asks for none.
  const isAskedFor = intent.kind === 'task' || /\b(?:needs?|must|should|ha(?:ve|s) to)\b/.test(line)
  return isAskedFor && words.hasWorkVerb(line) && words.hasWorkObject(line) ? 'work_request' : 'flow_talk'
}

function reasonForTaskOrder(subject: string): string {
  if (/^(?:it|this|that|me)?$/.test(subject)) return 'task_needs_done_condition'
  return /^(?:\S+ )?(?:confirmations|updates|notifications)$/.test(subject)
    ? 'task_needs_scope'
    : 'work_request'
}
