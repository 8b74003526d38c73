/** How a turn on Claude Code failed, told from what the program said. */
import type { ResultEvent, TarquenEvent } from '../../../types'
import { isRecord } from '../../base/json/json'
import type { TurnEnd } from '../../chat/turnOutcome'
import { errorDetailOf, formatLocalEngineError, tellsOfMissingSignIn } from '../localEngineError'

/** An answer may well speak of errors, so only its beginning counts. */
const BEGINS_AS_ERROR =
  /^\s*(?:failed to authenticate|api error|invalid authentication|not logged in|blocked)\b/i

export interface ClaudeFailure {
  /** For the person. */
  error: string
  /** For the log. */
  facts: TurnEnd
}

/** Null unless the text tells of a failed sign-in. */
export function handledLocalClaudeExitMessage(
  raw: string,
): { error: string; terminal_reason: string } | null {
  if (!tellsOfMissingSignIn(raw)) return null
  return {
    error:
      'Local Claude is not ready on this machine: Claude auth failed during the runtime turn. Open Settings -> Local AI or run claude auth login, then retry.',
    terminal_reason: 'local_claude_not_ready',
  }
}

export function isClaudeResultError(event: TarquenEvent): event is ResultEvent {
  if (event.type !== 'result') return false
  return Boolean(event.is_error || event.api_error_status || BEGINS_AS_ERROR.test(event.result ?? ''))
}

/** Whether a message or a complaint of Claude's says that it hasn't got the session that it was to go on with. */
export const tellsOfLostSession = (said: unknown): boolean =>
  [isRecord(said) ? said.errors : said]
    .flat()
    .some(text => typeof text === 'string' && /^No conversation found with session ID/m.test(text))

/** What the log keeps of an errored answer. The window has got the answer itself. */
export const resultError = ({ result }: ResultEvent): string =>
  errorDetailOf(result) || 'Claude result failed'

/** The program ended by itself, and not well. */
export function exitFailure(exitCode: number | null, complaint: string): ClaudeFailure {
  const errorDetail = errorDetailOf(complaint) || `claude exited ${exitCode}`
  const signedOut = handledLocalClaudeExitMessage(errorDetail)
  return {
    error: signedOut?.error ?? formatLocalEngineError('claude', errorDetail),
    facts: {
      errorDetail,
      exitCode,
      ...(signedOut && { terminal_reason: signedOut.terminal_reason }),
    },
  }
}

/** The program couldn't be started. */
export const startFailure = (error: unknown): ClaudeFailure => ({
  error: formatLocalEngineError('claude', error),
  facts: { errorDetail: errorDetailOf(error) },
})
