/**
 * In a room the person often talks to a task rather than to the member: "start it", "is it done yet?", "add a footer for
 * that task". These say which task is meant. Whatever doesn't clearly address one gives null and stays conversation.
 */
import type { LinkedTaskState } from '../../../types'
import { textOf } from '../../base/json/fields'
import { hasIdentity, type Ledger, newestFirst, taskRefsIn, teamHubLinkedTaskIsReportable } from './entry'

/** A space is any run of blanks, `_` exactly one. */
const phrase = (...forms: string[]) =>
  new RegExp(forms.join('|').replaceAll(' ', '\\s+').replaceAll('_', ' '), 'i')

const ENDED = /\b(?:done|completed?|failed|cancell?ed|stopped|reviewed)\b/i
const UNDER_WAY =
  /\b(?:open|created|starting|claimed|active|doing|in[ _-]?progress|running|review|validate)\b/i

const START_ORDER = phrase(
  '\\b(?:start|execute|work_on|proceed|continue|kick_off)\\b',
  '\\bget\\b.*\\bdone\\b',
  '\\b(?:run|do) (?:it|that|this|the task|TRQ-\\d+)\\b',
  '^(?:please )?(?:resume|retry)\\b',
  '^(?:one )?bounded retry\\b',
)
const STARTS_THE_TASK = phrase(
  '^(?:please )?(?:go )?(?:start|execute|work_on|proceed(?:_with)?|continue|resume|retry|run|do|kick_off)' +
    ' (?:on )?(?:(?:that|this|the) task|it)\\b',
)

const SUBJECT = '(?:(?:(?:this|that|the|my|our) )?(?:task|thread)|it|TRQ-\\d+)'
const OF_SUBJECT = `(?: (?:of|for) ${SUBJECT})?`
const STATUS_FORMS = [
  `(?:is|has) ${SUBJECT} (?:still )?(?:running|done|finished|completed|blocked|claimed|started)(?: yet)?`,
  `are_you (?:still )?(?:doing|working_on) ${SUBJECT}(?: or_waiting_on ${SUBJECT})?`,
  `(?:what_is|what's) (?:(?:the|its) )?(?:status|progress)${OF_SUBJECT}`,
  `how_is ${SUBJECT} (?:doing|going)`,
  `(?:show|report|check|tell_me|give_me) (?:(?:the|its|task|thread) )?(?:status|progress|proof)${OF_SUBJECT}`,
  `(?:task )?(?:status|progress|update)${OF_SUBJECT}`,
]
const STATUS_REQUEST = phrase(`^(?:please )?(?:${STATUS_FORMS.join('|')})[.!?]?$`)

const DIRECTION = /\b(?:add|change|keep|use|make|remove|include|avoid|ensure|limit|fix)\b/i
const ONLY_TALK = /\b(?:brainstorm(?:ing)?|status|progress)\b/i
const NAMES_A_TASK = phrase('\\bTRQ-\\d+\\b', '\\b(?:for|on) (?:that|this|the) task\\b')

export function resolveTeamHubLinkedTaskStart(message: string, ledger: Ledger): LinkedTaskState | null {
  const text = message.trim()
  if (text.endsWith('?') || !START_ORDER.test(text)) return null
  if (taskRefsIn(text).length === 0 && !STARTS_THE_TASK.test(text)) return null
  return namedOrNewest(text, ledger, task => !hasEnded(task))
}

export function resolveTeamHubLinkedTaskStatus(message: string, ledger: Ledger): LinkedTaskState | null {
  if (!STATUS_REQUEST.test(message.trim())) return null
  return namedOrNewest(message, ledger, task => isActive(task) || teamHubLinkedTaskIsReportable(task))
}

export const isTeamHubLinkedTaskSteeringRequest = (message: string): boolean =>
  DIRECTION.test(message) && !ONLY_TALK.test(message) && NAMES_A_TASK.test(message)

/** Steering is never guessed: it must be clear which task it is for. */
export function resolveTeamHubLinkedTaskSteering(message: string, ledger: Ledger): LinkedTaskState | null {
  if (!isTeamHubLinkedTaskSteeringRequest(message)) return null
  const active = (ledger ?? []).filter(isActive)
  const [ref, another] = taskRefsIn(message)
  if (ref) return another ? null : withRef(active, ref)
  return active.length === 1 ? active[0]! : null
}

function namedOrNewest(text: string, ledger: Ledger, isCandidate: (task: LinkedTaskState) => boolean) {
  const candidates = newestFirst((ledger ?? []).filter(task => isCandidate(task) && hasIdentity(task)))
  const [ref] = taskRefsIn(text)
  return ref ? withRef(candidates, ref) : (candidates[0] ?? null)
}

const withRef = (tasks: LinkedTaskState[], ref: string) =>
  tasks.find(({ taskRef, taskId }) => [taskRef, taskId].some(id => textOf(id).toUpperCase() === ref)) ?? null

const hasEnded = ({ status }: LinkedTaskState) => ENDED.test(textOf(status))

const isActive = (task: LinkedTaskState) => !task.status || (!hasEnded(task) && UNDER_WAY.test(task.status))
