/** The words by which the Commander tells work from talk. */

import { collapseSpaces } from '../../../base/text/plainText'
import { anyOf, BUSINESS, BUSINESS_ACTION, IMAGE_REQUEST, LOCAL_ACTION } from '../../commands/commandWords'
import { commandForm } from '../text'

const CONTINUE = new RegExp(
  '^(?:please )?(?:ok(?:ay)?[, ] ?)?(?:just )?' +
    "(?:keep (?:working|going|at it|pushing)|continue(?: working)?|carry on|don['’]?t stop)(?: on)?" +
    '(?: (?:it|this|that|what you were (?:doing|working on)|the same thing|the (?:same )?(?:goal|task|work)))?$',
)
export const isContinueWorkCommand = (text: string): boolean => CONTINUE.test(commandForm(text))

const SEND = anyOf('send|message|dm|email|gmail|slack|upload|share|submit|post|reply')
const LOCAL_CONTENT = anyOf('screenshot|clipboard|selected|highlighted|url|page|document|folder|file')
const SELECTION = anyOf('(?:selected|highlighted) text')

export function isVoiceDesktopActionCommand(text: string): boolean {
  if (SEND.test(text) && LOCAL_CONTENT.test(text)) return false
  return (
    (BUSINESS.test(text) && BUSINESS_ACTION.test(text)) || LOCAL_ACTION.test(text) || SELECTION.test(text)
  )
}

export const isImageGenerationCommand = (text: string): boolean => IMAGE_REQUEST.test(text)

export const isPaidCampaignCommand = (text: string): boolean =>
  /\b(?:google ads|ads? (?:campaign|spend|budget)|paid campaign)\b/i.test(text)

const CHANNEL = '(?:text|message|dm|email)'
const TONE = 'funny|joke|light|friendly|nice|cute|warm|(?:single|one)[- ]?sentence|something|whatever'
const ADDRESSED = new RegExp(`^(?:please )?(?:can you )?${CHANNEL} [\\w@.+-]+(.*)$`, 'i')
const SEND_ORDER = new RegExp(`\\bsend (?:\\S+ ){0,4}${CHANNEL}\\b`, 'i')
const NAMES_NO_TEXT = new RegExp(`^(?:(?:a|the|some) )?${CHANNEL}\\??$`, 'i')
const GIVES_TEXT =
  /["“][^"“”]{2,}["”]|\b(?:use|body|content|message|text): ?\S|\b(?:that|saying|say|tell) ../i
const DRAFTING = anyOf(TONE, 'quick|a message|some message|a text|write|draft|compose')
const ENDS_NEAR_CHANNEL = new RegExp(`\\b${CHANNEL}\\b.{0,80}?\\S*[ ?!.]*$`, 'i')

/** A message for somebody, unlike in "fix the error message". */
export const isExternalSendRequest = (text: string): boolean =>
  ADDRESSED.test(collapseSpaces(text)) || SEND_ORDER.test(collapseSpaces(text))

export const isExternalAction = (text: string): boolean =>
  isExternalSendRequest(text) || /\b(?:send|gmail|slack|upload|share|submit|post|reply)\b/i.test(text)

export function externalSendHasExactText(text: string): boolean {
  const line = collapseSpaces(text)
  const rest = ADDRESSED.exec(line)?.[1]?.replace(/^[ ?!.]+/, '')
  return GIVES_TEXT.test(line) || Boolean(rest && !NAMES_NO_TEXT.test(rest) && !anyOf(TONE).test(rest))
}

export const externalSendNeedsExactText = (text: string): boolean =>
  isExternalSendRequest(text) &&
  !externalSendHasExactText(text) &&
  (DRAFTING.test(text) || ENDS_NEAR_CHANNEL.test(collapseSpaces(text)))

const WORK_VERB = anyOf(
  'build|code|implement|make|fix|add|run|ship|wire|validate|test|check|summarize|find|draft|research|clean',
  'review|investigate|analyze|inspect|figure out|triage|delete|remove|archive|close|prove|debug|repair|update',
  'create|write|document|record|read|look into|sync|deploy|push|commit|release|route|connect|modernize',
  'refactor|improve|generate|draw|render|produce|open|launch|play|pause|lower|raise|turn (?:down|up)|set',
  'schedule|book|remind',
)
export const hasWorkVerb = (text: string): boolean => WORK_VERB.test(text)

/** More verbs, which order work only at the beginning of a line. */
const EVERYDAY_VERB = anyOf(
  'answer|apply|arrange|assign|back up|bring|buy|call|cancel|change|choose|collect|come up with|compare|convert',
  'copy|count|cut|deal with|decrease|design|disable|download|edit|enable|enter|estimate|export|extend|extract|file',
  'fill|finish|follow up|format|gather|get (?!well)|help (?:me |us )?with|hide|hire|import|increase|install|invite|label',
  'look (?:after|at|for|up)|merge|migrate|monitor|move|negotiate|optimi[sz]e|order|organi[sz]e|outline|pay|pick|plan|post|prepare|print',
  'publish|put|redesign|redo|reduce|register|rename|renew|replace|reply|reschedule|reserve|resize|restart|restore',
  'rewrite|save|scan|search|sell|send|share|shorten|shred|sign up|simplify|sort|speed up|split|start|store|submit|summarise',
  'supply|swap|switch|tag|take care|talk to|test|tidy|track|train|transfer|translate|trim|turn|unsubscribe|upgrade|upload',
  'use|verify|work on|(?:ask|tell) (?!me\\b)\\S+ to',
)

/** Such as "Plan B sounds better" or "call went well": no orders. */
const REMARK =
  /^\w+ (?:(?!wh|how|that)\w+ )?(?:is|are|was|were|looks?|sounds?|seems?|feels?|went|goes|has|had|works?|worked|came|comes|will|would|can|could|should)\b|^\w+ (?:of\b|on$)/

/** In doubt false: the engine that answers talk still finds orders. */
export const isOrder = (line: string): boolean =>
  [WORK_VERB, EVERYDAY_VERB].some(verb => line.search(verb) === 0) && !REMARK.test(line)

const WORK_OBJECT = anyOf(
  'tasks?|ticket|issue|bug|feature|repo|project|folder|file|kanban|board|release|deploy|commit|push|test|proof',
  'receipt|journal|logs?|loop|member|orchestrator|voice|ui|backend|frontend|database|db|page|view|component',
  'script|cli|command|settings|dashboard|mission|goal|plan|review|code|branch|pr|github|image|picture|photo',
  'visual|illustration|mockup|poster|cover|graphic|spotify|music|song|stripe|revenue|google ads|campaign',
  'calendar|event|meeting|reminders?',
)
export const hasWorkObject = (text: string): boolean => WORK_OBJECT.test(text)

const CHECK_IN = anyOf(
  "status|what happened|what were you doing|did it do it|what(?:['’]?s| is) going on|where are we|now what",
  "what do i have to do|what should i do|to do today|today(?:['’]?s)? (?:tasks?|plan|move)|show me|list",
  'do you have|can you see|logs?|receipts?|open tasks|tasks? open|loops? closed|current state|running|blocked',
  'behind|ahead',
)
export const isStatusCheckIn = (text: string): boolean => CHECK_IN.test(text)
