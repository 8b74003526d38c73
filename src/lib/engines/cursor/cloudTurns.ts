/** The turns that run at the backend: on a business's cloud computer, or in a scratch folder there. */
import type { TarquenEvent } from '../../../types'
import { createApiJsonWithRetry } from '../../backend/apiJsonWithRetry'
import { firstText, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isBusinessId, runBusinessExecution } from '../../cloudEngine/agents/businessExecution'
import { DEFAULT_CODEX_MODEL } from '../codex/codexModels'
import type { CursorNeeds } from './cursor'
import { type CursorTurn, tellWholeReply } from './cursorTurn'
import { cursorBackendUrl } from './executionTarget'

const SCRATCH_TIMEOUT_S = 180
const HEARTBEAT_MS = 12_000
const SHORTEST_HEARTBEAT_MS = 5000

/** One call brings the whole answer, so a status line shows meanwhile that the turn is alive. */
export async function runCloudCursorTurn(needs: CursorNeeds, turn: CursorTurn): Promise<void> {
  const { env, backend, nuvroCli } = needs
  const { reply, config, model, message, startedAt } = turn
  const heartbeat = setInterval(() => {
    reply.tell({ status: `Nuvro Code Fast still working… ${Math.round((Date.now() - startedAt) / 1000)}s` })
  }, heartbeatMs(env))
  const call = createApiJsonWithRetry(backend.apiJson)(
    cursorBackendUrl(env, config.backendUrl),
    '/api/cursor/turn',
    {
      method: 'POST',
      token: config.authToken,
      timeoutMs: SCRATCH_TIMEOUT_S * 1000,
      body: { message, model, timeout_seconds: SCRATCH_TIMEOUT_S },
    },
  )
  const answer = recordOf(await call.finally(() => clearInterval(heartbeat)))
  if (turn.isOver()) return

  const ok = answer.ok !== false
  tellWholeReply(needs, turn, {
    sessionId: textOf(answer.agent_id) || `cloud-cursor-${reply.requestId}`,
    text: firstText(answer, ['text', 'result', 'output']).trim(),
    durationMs: numberOf(answer.duration_ms),
    facts: {
      source: 'cloud_cursor',
      sdk_runtime: 'backend',
      composer_lane: 'backend_composer_2_5',
      workspace_path_sent: false,
      nuvro_cli_ready: nuvroCli.peekNuvroCliReadiness()?.ok === true,
    },
    receipt: {
      workspace: 'backend_scratch',
      status: ok ? 'ok' : 'error',
      success: ok,
      source: 'backend_cursor',
    },
  })
  reply.end({ ok, model, backend_stream: false, source: 'backend_cursor_scratch', uses_backend_key: true })
}

/** The workspace's computer chooses its own worker; the preset is only shown. */
export async function runCursorCloudWorkspaceTurn(needs: CursorNeeds, turn: CursorTurn): Promise<void> {
  const { backend, neighbours, requests } = needs
  const { start, reply, config, model, message } = turn
  const { businessId, workspaceId } = start
  if (!isBusinessId(businessId) || !workspaceId)
    throw new Error(cursorCloudWorkspaceMissingMessage(businessId, workspaceId))

  const known = start.authMode ? [] : await neighbours.businesses.fetchCloudWorkspaces().catch(() => [])
  const authMode =
    start.authMode ||
    known.find(row => row.businessId === businessId && row.workspaceId === workspaceId)?.authMode
  if (turn.isOver()) return

  reply.tell({ status: 'Nuvro Code Fast is using the selected cloud workspace computer.' })
  const source = 'cloud_workspace_computer'
  await runBusinessExecution(backend, {
    backendUrl: config.backendUrl,
    token: config.authToken,
    businessId,
    workspaceId,
    sessionId: reply.threadId,
    message,
    worker:
      authMode === 'claude_app' ? { worker: 'claude' } : { worker: 'openai', model: DEFAULT_CODEX_MODEL },
    withoutId: 'Cloud workspace computer did not return an execution id.',
    onStarted(session_id) {
      if (turn.isOver()) throw new Error('The turn was stopped.')
      reply.tell({
        type: 'system_init',
        session_id,
        model,
        source,
        sdk_runtime: 'cloud_workspace',
        workspace_execution_target: 'cloud_workspace',
        business_id: businessId,
        workspace_id: workspaceId,
      })
    },
    onRequest: request => requests.trackActiveRequest(reply.requestId, request),
    onEvent: event => isRecord(event) && reply.tell(event as TarquenEvent),
  })
  reply.end({ ok: true, model, backend_stream: true, source, uses_backend_key: true })
}

function cursorCloudWorkspaceMissingMessage(businessId?: string, workspaceId?: string): string {
  const missing = [!isBusinessId(businessId) && 'business_id', !workspaceId && 'workspace_id']
    .filter(Boolean)
    .join(', ')
  return `Nuvro Code Fast is in cloud workspace mode, but the selected workspace is missing ${missing}. Reconnect it from Search cloud folders, then retry.`
}

function heartbeatMs(env: NodeJS.ProcessEnv): number {
  const wanted = Number(env.TARQUEN_CLOUD_CURSOR_HEARTBEAT_MS)
  return Number.isFinite(wanted) && wanted > 0 ? Math.max(wanted, SHORTEST_HEARTBEAT_MS) : HEARTBEAT_MS
}
