/** What a person reads when a coding engine on this machine could not finish its reply. */
import { textOf } from '../base/json/fields'
import { collapseSpaces, withoutColourCodes } from '../base/text/plainText'

export const ENGINE_NAMES: Record<string, string> = {
  codex: 'Codex',
  claude: 'Claude',
  devin: 'Devin',
  grok: 'Grok',
}

export const TURN_ERROR_CODES = [
  'not_installed',
  'not_signed_in',
  'usage_limit',
  'timed_out',
  'other',
] as const
export type TurnErrorCode = (typeof TURN_ERROR_CODES)[number]

/** `settings` is the page with the accounts of the engines. These three have none there. */
export const signInPlace = (engine: string, settings: string): string =>
  /^(?:Antigravity|Devin|Grok)$/.test(engine) ? 'a terminal' : settings

/** Lines go on after the engine's name, which a teammate's chat replaces by the teammate's. The first match counts. */
const TURN_CASES: [code: TurnErrorCode, when: RegExp, line: (engine: string) => string][] = [
  [
    'not_installed',
    /^spawn\b|\bENOENT\b|command not found|not installed/i,
    engine => `could not finish. Install ${engine} in Settings, Local AI.`,
  ],
  [
    'not_signed_in',
    /not logged in|login required|authenticat|unauthori[sz]ed|invalid credentials|expired token|\b(?:login|log in|signin|sign in|401)\b/i,
    engine => `could not finish. Sign in to ${engine} again in ${signInPlace(engine, 'Settings, Local AI')}.`,
  ],
  [
    'usage_limit',
    /rate.?limit|usage limit|(?:reached|hit) your .{0,60}limit|quota|out of (?:extra )?usage|out of credits|too many requests|\b429\b/i,
    () =>
      'could not finish because the usage limit was reached. Wait for it to reset, or pick another model.',
  ],
  [
    'timed_out',
    /timed out|timedout|time out|timeout|deadline exceeded/i,
    () => 'took too long to answer. Try again.',
  ],
  [
    'other',
    /can't reach|connection refused|error sending request|\b(?:ECONNREFUSED|ENOTFOUND|EAI_AGAIN)\b|failed to lookup address/i,
    () => 'could not reach its service. Check your connection, then try again.',
  ],
  ['other', /(?:)/, () => 'could not finish. Try again, or pick another model.'],
]

/** The line for a failure of any engine, called by this name. */
export const turnErrorLine = (text: string, name: string): string => `${name} ${caseOf(text)[2](name)}`

const caseOf = (text: string) => TURN_CASES.find(([, when]) => when.test(text))!

export function plainEngineTurnError(raw: unknown, engineId: string): { code: TurnErrorCode; line: string } {
  const text = collapseSpaces(withoutColourCodes(textOf(raw)))
  const name = ENGINE_NAMES[engineId]
  const [code, , line] = caseOf(text)
  return { code, line: `${name ?? 'The engine'} ${line(name ?? 'it')}` }
}
