import { codeOf, messageOf } from '../base/errors'
import { plainEngineTurnError } from '../chat/engineTurnError'

export type LocalEngine = 'claude' | 'codex' | 'devin' | 'grok'

/**
 * The one line that a person reads when an engine on this computer failed. What the engine said itself goes to the log
 * only. `workspaceIssue` is what was found wrong with the working folder, if anything.
 */
export function formatLocalEngineError(
  engine: LocalEngine,
  error: unknown,
  { workspaceIssue = '' } = {},
): string {
  const raw = messageOf(error) || 'unknown error'
  const isMissing = codeOf(error) === 'ENOENT' || /\bENOENT\b|^spawn\b/i.test(raw)
  if (isMissing) return plainEngineTurnError('not installed', engine).line
  if (workspaceIssue && /\b(?:chdir|cwd|working directory|no such file)\b/i.test(raw)) return workspaceIssue
  return plainEngineTurnError(raw, engine).line
}

const DETAIL_LENGTH = 500

/** An engine's own words, cut to what the log keeps of them. */
export const errorDetailOf = (error: unknown): string => messageOf(error).slice(0, DETAIL_LENGTH)

const SIGNED_OUT =
  /failed to authenticate|api error:\s*401|invalid authentication|authentication[_ ](?:failed|required)|invalid api key|not logged in|run claude auth login/i

export const tellsOfMissingSignIn = (said: string): boolean => SIGNED_OUT.test(said)
