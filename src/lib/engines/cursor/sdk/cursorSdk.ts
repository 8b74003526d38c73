/** As much of Cursor's agent library as the lane uses. `loadSdk.ts` holds these types against the library's own. */
import { messageOf } from '../../../base/errors'
import { recordOf } from '../../../base/json/fields'
import type { ModelSelection } from '../presets'

const LOCAL_AGENT_ID_PREFIX = 'agent-'
const CLOUD_AGENT_ID_PREFIX = 'bc-'
const COULD_NOT_START = 'Nuvro Code Fast could not start'

export interface CursorAgentMaker {
  create: (options: LocalAgentOptions) => Promise<CursorAgent>
}

export interface CursorAgent {
  agentId: string
  send: (prompt: string, options: ReturnType<typeof localCursorSendOptions>) => Promise<CursorAgentRun>
  close(): unknown
}

export interface CursorAgentRun {
  agentId: string
  stream(): AsyncIterable<unknown>
  wait(): Promise<{
    id?: string
    status?: string
    result?: string
    error?: { message: string }
    durationMs?: number
  }>
  cancel(): Promise<void>
}

export type LocalAgentOptions = ReturnType<typeof buildLocalCursorAgentCreateOptions>

/** No settings file of the folder or the person applies: only what stands here configures the agent. */
export function buildLocalCursorAgentCreateOptions(agent: {
  apiKey: string
  model: ModelSelection
  cwd: string
  name: string
}) {
  const { apiKey, model, cwd, name } = agent
  const local = { cwd, settingSources: [], sandboxOptions: { enabled: false } }
  return { ...(apiKey && { apiKey }), model, local, name }
}

export const localCursorSendOptions = () => ({ local: { force: true } })

/** The library makes cloud agents too, and only the id tells which kind it has made. */
export function assertCursorSdkRuntime(agentId: string | undefined, context: string): void {
  const id = agentId?.trim() || '(empty)'
  if (id.startsWith(LOCAL_AGENT_ID_PREFIX)) return
  const hint = id.startsWith(CLOUD_AGENT_ID_PREFIX)
    ? ' (looks like cloud — pass cloud: CloudAgentOptions with repos, not bare Agent.create)'
    : ''
  throw new CursorSdkStartError(
    `Cursor SDK runtime mismatch (${context}): expected local (${LOCAL_AGENT_ID_PREFIX}*), got "${id}"${hint}`,
  )
}

/** A failed start that we find ourselves. */
export class CursorSdkStartError extends Error {
  override name = 'CursorSdkError'
}

/** The library's errors go by many names; all of them say whether another try may help. */
export function isCursorSdkStartupError(error: unknown): boolean {
  const { name, isRetryable } = recordOf(error)
  return name === 'CursorAgentError' || name === 'CursorSdkError' || typeof isRetryable === 'boolean'
}

export function friendlyCursorSdkStartupMessage(error: unknown): string {
  const text = messageOf(error)
  const { status, isRetryable } = recordOf(error)
  if (/runtime mismatch/i.test(text)) return text
  if (status === 401 || /authentication/i.test(text))
    return `${COULD_NOT_START}: Nuvro backend did not provide a valid Cursor credential.`
  return isRetryable ? `${COULD_NOT_START} (retryable): ${text}` : `${COULD_NOT_START}: ${text}`
}
