/** Recognizes messages that ask for a fix or a small local app instead of a turn. In doubt, a message is a turn. */
import { localAppPurpose } from '../../lib/apps/local/purpose'

export type ProblemRequest =
  | { kind: 'stop' | 'help' | 'app-help' | 'app-unsupported' }
  | { kind: 'app' | 'fix'; problem: string; target: 'desktop' | 'project' }

const POLITE = /^(can|could|would)\s+you\s+please\b/i
/** Only the separate word: `app.py` is a file. */
const APP =
  /^(?:please\s+)?(?:build|create|make)\s+(?:me\s+)?(?:an?\s+)?(?:local\s+)?(?:nuvro\s+)?(.*?)(?<![./])\bapp\b(?![./-]\w)(.*)$/is
const COMPARES = /\b(or|versus|vs)\b.*\bapp\b/is
const SOFTWARE = /\b(api|code|components?|functions?|tests?|widgets?|backend|frontend)\b/i
const SOFTWARE_HEAD = /\b(for|in|of|react|python|android|ios|website)\b/i
const OTHER_TAIL =
  /^\s*(icons?|logos?|mockups?|wireframes?|screenshots?|documentation)\b|\b(react|python|typescript|javascript|android|ios)\b/i
/** In "make sure the app starts faster", the app exists already. */
const EXISTING_HEAD = /\b(the|this|that|our|my|your)\b/i
const HESITATES =
  /\b(don['’]t|do not|not yet|not now|later|brainstorm(ing)?|maybe|examples?|if|could|would|should|discuss first|(just|only) planning|without (building|starting))\b/i
const VAGUE = /^(this|that|it|something|anything|useful|cool|nice|simple|new|my|the|an?)?$/i

const FIX_COMMAND = /^\/fix(?:\s+|:\s*|$)(.*)$/is
const FLAG =
  /^(?:please\s+)?(?:flag (?:a|this|the) problem|report (?:a|this|the) bug)(?:\s*[:,-]\s*|\s+)(.*)$/is
const REPAIR =
  /^(please\s+)?(fix|repair|debug)\s+((this|our|the)\s+(app|browser)|nuvro|desktop app|app browser)\b/i
/** Except "without reporting", as a bug may happen "without reporting an error". */
const DECLINES = /\b(do not|don['’]t|not yet|without)\s+(fix|repair|flag|report(?!ing))/i
const NAMES_DESKTOP = /\b(nuvro\s+(desktop|app|browser)|desktop app|(this|our|the)\s+(app|browser))\b/i

export function problemRequestFromText(message: string, fixesEnabled = false): ProblemRequest | undefined {
  const text = message.trim()
  if (/^\/stop\s+app$/i.test(text)) return { kind: 'stop' }
  return appRequest(text) ?? (fixesEnabled ? fixRequest(text) : undefined)
}

function appRequest(text: string): ProblemRequest | undefined {
  const words = text.replace(POLITE, 'please').replace(/\?$/, '')
  const [, head, tail = ''] = APP.exec(words) ?? []
  if (head === undefined) return undefined
  if (COMPARES.test(words) || SOFTWARE.test(words) || SOFTWARE_HEAD.test(head) || OTHER_TAIL.test(tail))
    return undefined
  if ((text.includes('?') && !POLITE.test(text)) || HESITATES.test(words)) return undefined
  const description = `${head} ${tail.replace(/[.!]+$/, '')}`.trim().replace(/^(to|for|that)\s+/i, '')
  if (VAGUE.test(description)) return { kind: 'app-help' }
  if (localAppPurpose(description)) return { kind: 'app', problem: text, target: 'desktop' }
  return EXISTING_HEAD.test(head) ? undefined : { kind: 'app-unsupported' }
}

function fixRequest(text: string): ProblemRequest | undefined {
  if (/^\/stop\s+fix$/i.test(text)) return { kind: 'stop' }
  const commanded = FIX_COMMAND.exec(text)?.[1]
  if (commanded !== undefined && /^(help)?$/i.test(commanded)) return { kind: 'help' }
  if (DECLINES.test(text)) return undefined
  // All patterns match only at the beginning, so questions about a command and quotations of one don't count.
  const problem = commanded ?? FLAG.exec(text)?.[1] ?? (REPAIR.test(text) ? text : undefined)
  if (problem === undefined) return undefined
  if (!problem) return { kind: 'help' }
  return { kind: 'fix', problem, target: NAMES_DESKTOP.test(problem) ? 'desktop' : 'project' }
}
