/** A message to a business's cloud computer: one call starts an execution there, a second follows its events. */
import type { BackendClient } from '../../backend/backendClient'
import type { StreamEvent } from '../../backend/sseFrames'
import type { OpenStream } from '../../backend/streamFrames'
import { recordOf } from '../../base/json/fields'

const START_TIMEOUT_MS = 45_000
const MAX_TURNS = 25

/** No encoding keeps these from climbing in a route. */
const DOTS = /^\.\.?$/

export interface BusinessExecution {
  backendUrl: string
  token: string
  businessId: string
  workspaceId: string
  sessionId?: string
  message: string
  worker: { worker: string; model?: string }
  /** The error when the computer starts no execution. */
  withoutId: string
  /** If it throws, the execution isn't followed. */
  onStarted(executionId: string): void
  onRequest(request: OpenStream): void
  onEvent(event: StreamEvent): void
}

export const isBusinessId = (id: string | undefined): id is string => !!id && !DOTS.test(id)

/** Answers the execution's id when its stream has ended. */
export async function runBusinessExecution(
  backend: Pick<BackendClient, 'apiJson' | 'streamSseGet'>,
  execution: BusinessExecution,
): Promise<string> {
  const { backendUrl, token, businessId, workspaceId: workspace_id, message, onRequest, onEvent } = execution
  const route = `/api/business/${encodeURIComponent(businessId)}/chat`
  const body = {
    message,
    workspace_id,
    session_id: execution.sessionId,
    ...execution.worker,
    max_turns: MAX_TURNS,
  }
  const options = { method: 'POST', token, body, timeoutMs: START_TIMEOUT_MS }
  const started = recordOf(await backend.apiJson(backendUrl, route, options))
  if (!started.execution_id) throw new Error(execution.withoutId)

  const execution_id = String(started.execution_id)
  execution.onStarted(execution_id)
  const query = new URLSearchParams({ execution_id, workspace_id, from_index: '0' })
  await backend.streamSseGet(backendUrl, `${route}/stream?${query}`, { token, onRequest, onEvent })
  return execution_id
}
