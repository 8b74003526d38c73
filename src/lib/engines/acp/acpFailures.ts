/** The line that a person reads when an agent's turn has failed. */
import { messageOf } from '../../base/errors'
import { tellsOfMissingSignIn } from '../localEngineError'

const DID_NOT_START =
  /initiali[sz]e timed out|ENOENT|not found|spawn|exited before|not logged in|log ?in|sign ?in|credential|unauthori[sz]ed|authentication/i

/** Why an agent ends a turn although it isn't done. */
const LIMITS = new Map<unknown, string>([
  ['max_tokens', 'the longest answer that it can give'],
  ['max_turn_requests', 'its number of steps for one message'],
])

/** Nothing when the agent has ended its turn by itself. */
export function cutShortLine({ id, label }: { id: string; label: string }, stopReason: unknown) {
  const limit = LIMITS.get(stopReason)
  return limit && `${label || id} isn’t done: it has reached ${limit}. Ask it to continue.`
}

export const isPromptTimeout = (error: unknown): boolean =>
  /session\/prompt timed out after \d+ms/i.test(messageOf(error))

/** Once the agent has its prompt it has started, whatever it can't find then. */
export function formatAcpRuntimeError(
  engine: { id: string; label: string },
  error: unknown,
  { wasPrompted = false } = {},
): string {
  const label = engine.label || engine.id || 'ACP engine'
  const detail = messageOf(error)
  if (!wasPrompted && DID_NOT_START.test(detail)) {
    console.error(`[acp] ${label} did not start: ${detail}`)
    return `${label} did not start on this Mac. Open Settings > Engines to check it, or switch to Nuvro 2.5.`
  }
  // Some agents look for their sign-in only when there is something to do.
  if (tellsOfMissingSignIn(detail)) {
    const hasAccounts = /^(?:claude|codex)/.test(engine.id)
    return `${label} is signed out. Sign in again in ${hasAccounts ? 'Settings > Engines' : 'a terminal'}.`
  }
  if (isPromptTimeout(error))
    return `${label} stopped responding. Its work may be incomplete. Retry or switch engines.`
  return `${label} stopped with an error: ${detail}`
}
