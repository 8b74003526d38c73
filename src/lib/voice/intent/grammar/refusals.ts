/** Declining is the parsers' only safety: these are the words for which they do. Each entry is a phrase. */

export const shell = words('run|execute|install|command|script|npm|yarn|pnpm|git|curl|ssh')
export const destructive = words('delete|remove|erase|trash|discard|archive')
export const closing = words('close|quit')
export const outbound = words('upload|submit|approve|send|share')
export const clicking = words('click|press')
export const following = words('follow|activate')
export const typing = words('type|fill')
export const saving = words('download|save')
export const paying = words('pay|buy|purchase|checkout')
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

/** Names an action without asking for it. Every parser declines these unless it says `isUnguarded`. */
export const notARequest = [
  "ASK (don't|dont|do not|never|how (do|can|would|should) (i|you|we)|how to|why|what if)",
]

/** More than one step, or work on the project: that is for the chat. */
export const chatWork = words('and then|after that|afterwards|codebase|source code|pull request')

export function without(list: string[], ...allowed: string[]): string[] {
  return list.filter(word => !allowed.includes(word))
}

export function words(list: string): string[] {
  return list.split('|')
}
