/** The words for which parsers decline, which is their only safety. Each entry is a phrase. */

export const shell = words('run|execute|install|command|script|npm|yarn|pnpm|git|curl|ssh')
export const destructive = words('delete|remove|erase|trash|discard|archive')
export const closing = words('close|quit')
export const outbound = words('upload|submit|approve|send|share')
export const clicking = words('click|press')
export const following = words('follow|activate')
export const typing = words('type|fill')
export const saving = words('download|save')
export const paying = words('pay|buy|purchase|check-?out')
export const purchase = [...paying, 'order', 'confirm']
export const spending = words('launch|publish|spend|budget')
export const signIn = words('log~in|sign~in')
export const sensitive = words('password|passcode|secret|token|api~key|credit card|ssn|social security')
export const clipboard = words('copy|clipboard|put')
const editing = words('set|replace|clear|empty')

export const harmful = [...shell, ...destructive, ...closing, ...outbound]
export const credentials = ['authorize', ...signIn, ...sensitive]
export const shortSafety = [...harmful, 'open', ...clicking, ...typing, ...purchase]
export const pageSafety = [...shortSafety, 'tap', ...editing, ...saving, 'authorize', ...sensitive]
export const readOnly = [...pageSafety, ...clipboard]
export const fieldSafety = [...shortSafety, 'tap', ...following, ...editing, ...credentials]

/** Whatever could reach other people, cost money or end a program. */
export const consequential = [
  ...destructive,
  ...closing,
  ...outbound,
  ...paying,
  ...spending,
  ...words('confirm|message|dm|email|write|draft|compose|post|reply|rename|accept|sign|kill|force quit'),
]

/** How a request opens. "The focused switch is off" tells of something, and so does "users scroll down". */
export const openings = `^(${[
  'add|backspace|bring up|bump|cancel|capture|center|centre|change|check|choose|clear|click|continue|copy|create|decrease|decrement|delete|disable|drag|drop',
  'do i|dry~run|empty|enable|end|enter|erase|execute|exit|find|flip|focus|follow|get|go|have|hide|hit|hold|increase|increment|insert|is|jump|kick|launch',
  'leave|list|listen|look|lower|make|maximise|maximize|minimise|minimize|move|mute|navigate|nudge|open|paste|pause|pick|place|play|playpause|press',
  'preview|pull up|put|queue|raise|READ|reduce|remind|remove|resume|roll|run|scroll|search|select|set|shift|skip|snap|start|step|stop|switch|take|tap|tick|tile',
  'toggle|turn|uncheck|unmute|unpause|untick|what|which|who|when|where',
  // Short forms without a verb.
  'always-?on|back|bottom|cmd|command|control|ctrl|double|forward|full~screen|last|launch~agent|left|middle|music|new|next|page|previous|right',
  'secondary|spotify|sound|top|volume|wheel',
].join('|')})`

/** Names an action without asking for it now. Every parser declines these unless it says `isUnguarded`. */
export const notARequest = [
  'by default|on (load|click|hover|submit|mount|startup|start-up)',
  "^(don't|dont|do not|never|how (do|can|would|should) (i|you|we)|how to|why|what if)",
  // A correction: the chat can tell what is meant.
  'CORRECTION|REPLACED',
]

/** Requests of more than one step go to the chat. A search that names its place may hold any other words. */
export const severalSteps = words('and then|after that|afterwards|codebase|source code|pull request')

/** The parts of a software product. */
const programming =
  'code|components?|functions?|methods?|class|classes|modules?|endpoints?|api|apis|imports?|exports?|builds?|tests?|branch|branches|commits?|merge|rebase|database|db|schema|migrations?|table|backend|frontend|servers?|services?|deploy|deployment|refactor|debug|lint|linter|type~check|compile|compiler|bugs?|stack trace|regex|sql|css|html|json|yaml|typescript|javascript|python|react|readme|arguments?|parameters?|variables?|props?|hooks?|routes?|middleware|handlers?|callbacks?|dependency|dependencies|packages?|config|pipeline|unused|feature|features|theme'
/** An action happens now; "when the page changes" describes how a page should behave. */
const behaviour =
  'on (focus|scroll|resize)|should|when (the|an?|it|they|users?|somebody|someone)|whenever|if (the|an?|it|they)|so that|instead of'

/** Work on the project is for the chat. */
export const chatWork = [...severalSteps, ...words(programming), behaviour]

const wishes =
  'add|book|buy|call|change|check|close|delete|describe|email|explain|fix|improve|list|make|move|open|paste|pause|play|press|put|redo|remind|replace|reply|rewrite|save|scroll|send|share|skip|start|stop|summarise|summarize|tell|translate|turn|type|update|use|write'
/** Doing one of two wishes would report both as done. */
export const secondWish = `(and|but|then) (${wishes})`
export const secondWishForIt = `(and|then) (${wishes}|apply) (it|them|that|this|me|him|her|the)`

/** Describes words instead of saying them: "my address", "your last answer", "what you said". */
export const describedText = [
  '(it|this|that|these|those|them|everything|something|anything) DONE',
  '(all of|something (about|for|funny|like|nice|to)|what (i|you|we|he|she|they))',
  "(my|your|our|his|her|their|the|today's|yesterday's|tomorrow's) {not text} WORD [WORD] DONE",
  '(the|my|your) WORD (of|from)',
].join('|')

/** With these words, a request for an action without free text asks for more, or only talks about it. */
export const moreThanAsked = [
  ...without(chatWork, 'code'),
  secondWish,
  "isn't|aren't|doesn't|don't|won't|can't|does|needs|looks|seems",
  `^{not QUESTION} WORD [WORD] [WORD] (is|are|was|were)|that (is|are) {not FOCUSED}`,
  'SECOND-THOUGHT',
  '(up|down|left|right) (and|or) (up|down|left|right)',
  'tomorrow|tonight|later|until|every|(at|after) (N|noon|midnight)|in (N|AMOUNT-WORD|an?|half) (minutes?|hours?|moment|while|an hour)',
  'FOCUSED [browser|page|form] (ANYFIELD|button|link) {not FOLLOWER|from|into|onto|as|inside|valid|ANYFIELD|button|option|VALUEWORD|SELECTION|status|state|details|availability|options|choices|items|validation|errors?|issues?|url|href|cursor} WORD',
]

export const partsOfProducts = `${programming}|app|application|system|page|screen|view|button|email|emails|template|widget|form|banner|notifications?|jobs?|model|icon|settings?`

/** "Stop the heartbeat animation" is not about the heartbeat: refuses a noun that another one follows. */
export const partOf = (noun: string): string => `(${noun}) {not FOLLOWER|volume|loop|heartbeats?} WORD`

export function without(list: string[], ...allowed: string[]): string[] {
  return list.filter(word => !allowed.includes(word))
}

export function words(list: string): string[] {
  return list.split('|')
}
