/**
 * What a person reads when a turn of a cloud engine fails. Turn records tell kinds of failure apart by the words of
 * these lines (credit, sign in, timed out, connection, dropped, service error, gateway): keep them when rewording.
 */
import { finiteNumber, firstText } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { isRetryableSseTransportError } from './transportError'

interface Failure {
  error: unknown
  /** What the error says of itself. */
  raw: string
  code: unknown
  statusCode: number
  detail: unknown
  /** Everything that was said, in lower case. */
  said: string
}

/** A pattern stands for what was said. The first row that fits gives the line. */
type Row = [when: RegExp | ((failure: Failure) => boolean), line: string | ((failure: Failure) => string)]

const signedOut = ({ statusCode, said }: Failure) =>
  statusCode === 401 || said.includes('authentication required')

const outOfCredits = ({ statusCode, detail, said }: Failure) =>
  isDailyLimit(detail) || statusCode === 402 || /insufficient[_ ]credits/.test(said)

const serviceFailed = ({ statusCode }: Failure) => statusCode >= 500

const WORDED: unknown[] = ['NUVRO2_TOOL_RESULT_DELIVERY_FAILED', 'NUVRO2_ANSWER_CUT_SHORT']

const NUVRO2_LINES: Row[] = [
  // The lane has worded these for the person itself.
  [({ code }) => WORDED.includes(code), ({ raw }) => raw],
  [signedOut, 'Sign in again to use Nuvro 2.'],
  [outOfCredits, ({ error }) => friendlyCreditError(error, 'Nuvro 2')],
  [
    /local_workspace_runtime_unavailable/,
    'Nuvro 2 needs an active local project for that. Open or reselect a local project in Nuvro Desktop, then try again.',
  ],
  [
    /tool_runtime_required|workspace_path/,
    'Nuvro 2 needs the desktop tool runtime for that. Open a local project in Nuvro Desktop, then try again.',
  ],
  [
    /<html|<\s*!doctype html/,
    'Nuvro 2 hit a service gateway page. Sign in again, then retry or switch engines.',
  ],
  [
    ({ error }) => isRetryableSseTransportError(error),
    'Nuvro 2 connection dropped before the stream started. Retry the turn.',
  ],
  [serviceFailed, 'Nuvro 2 hit a service error. Try again in a minute.'],
]

const CURSOR_LINES: Row[] = [
  [signedOut, 'Sign in again to use Nuvro Code Fast.'],
  [outOfCredits, ({ error }) => friendlyCreditError(error, 'Nuvro Code Fast')],
  [
    /cursor_api_key|missing cursor api key/,
    'Nuvro Code Fast cloud runner is not ready yet. Use Nuvro 2 Pro while it recovers.',
  ],
  [
    /local workspace paths|workspace_path/,
    'Nuvro Code Fast cloud can answer now, but local file actions need the local Cursor SDK path.',
  ],
  [
    /timed out|timeout|econnreset|socket hang up|connection reset/,
    'Nuvro Code Fast lost connection mid-turn. Retry — long cloud turns can take up to 3 minutes.',
  ],
  [serviceFailed, 'Nuvro Code Fast hit a service error. Try again in a minute.'],
]

export const friendlyNuvro2Error = (error: unknown) => lineFor(error, NUVRO2_LINES, 'Nuvro 2 turn failed')
export const friendlyCursorError = (error: unknown) => lineFor(error, CURSOR_LINES, 'Nuvro Code Fast error')

/** Tells which limit was reached and nothing else, in the backend's own words where it has some. */
export function friendlyCreditError(error: unknown, product?: string): string {
  const name = product || 'Nuvro'
  const { detail } = failureOf(error)
  const line = isRecord(detail)
    ? dailyLimitLine(detail) ||
      teamLine(detail) ||
      firstText(detail, ['user_message', 'message']) ||
      figures(detail, name)
    : typeof detail === 'string' && /\S\s+\S/.test(detail) && isReadable(detail.trim()) && detail.trim()
  return line || `Your credits for ${name} are used up.`
}

function lineFor(error: unknown, rows: Row[], otherwise: string): string {
  const failure = failureOf(error)
  const row = rows.find(([when]) => (when instanceof RegExp ? when.test(failure.said) : when(failure)))
  const line = row?.[1] ?? `${otherwise}: ${failure.raw}`
  return typeof line === 'string' ? line : line(failure)
}

function failureOf(error: unknown): Failure {
  const { message, code, statusCode, detail } = isRecord(error) ? error : {}
  const raw = typeof message === 'string' ? message : String(error ?? '')
  const detailText = typeof detail === 'object' && detail ? JSON.stringify(detail) : String(detail ?? '')
  return {
    error,
    raw,
    code,
    statusCode: Number(statusCode) || 0,
    detail,
    said: `${raw}\n${detailText}`.toLowerCase(),
  }
}

const isDailyLimit = (detail: unknown) =>
  isRecord(detail) && detail.error === 'nuvro2_daily_credit_limit_exceeded'

function dailyLimitLine(detail: Record<string, unknown>) {
  const line = firstText(detail, ['user_message', 'message']) || 'Nuvro 2 daily credit limit reached.'
  return isDailyLimit(detail) && `${line} It resets tomorrow.`
}

/** The team's shared credits are used up. A member can't buy more and is told whom to ask. */
function teamLine(detail: Record<string, unknown>) {
  const forMember = detail.channel === 'team_owner'
  if (!forMember && detail.reason !== 'company_credits' && !firstText(detail, ['business_id'])) return ''
  const line = forMember ? firstText(detail, ['message']) : firstText(detail, ['message', 'user_message'])
  if (!isReadable(line)) return 'The team is out of credits.'
  if (!forMember || /ask the team owner|company account/i.test(line)) return line.trim()
  return `${line.replace(/[.\s]+$/, '').trim()}. Ask the team owner.`
}

function figures({ credits_needed, credits_available }: Record<string, unknown>, product: string) {
  const [needed, available] = [credits_needed, credits_available].map(finiteNumber)
  if (needed === null || available === null) return ''
  return `You need ${needed} credits to use ${product}. You have ${available}.`
}

/** A sentence, as opposed to an error page or a dumped record. */
const isReadable = (text: string) => text.trim() !== '' && !/[<{]/.test(text) && text.length <= 300
