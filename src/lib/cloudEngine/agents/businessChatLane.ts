/** A turn on a business's cloud computer: one call starts an execution there, a second follows its events. */
import type { BusinessChatStartPayload, TarquenEvent } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { EngineLane } from '../../chat/lane'
import type { Page } from '../../security/pages'
import type { CloudEngineNeeds } from '../cloudEngine'
import { runRemoteTurn } from './runRemoteTurn'

const START_TIMEOUT_MS = 45_000
const MAX_TURNS = 25

/** No encoding keeps these from climbing in a route. */
const DOTS = /^\.\.?$/

export function createBusinessChatLane(needs: CloudEngineNeeds) {
  const { account, backend, chat, neighbours, requests, resolveDesktopCodexModel } = needs

  /** A business with a Claude sign-in of its own chooses its model there. */
  async function workerFor({ authMode, businessId, model }: BusinessChatStartPayload) {
    const known = authMode ? [] : await neighbours.businesses.fetchCloudWorkspaces().catch(() => [])
    const mode = authMode || known.find(row => row.businessId === businessId)?.authMode
    if (mode === 'claude_app') return { worker: 'claude' }
    return { worker: 'openai', model: await resolveDesktopCodexModel(model) }
  }

  function startBusinessChat(start: BusinessChatStartPayload, page: Page): void {
    const { requestId, businessId, workspaceId, conversationId } = start
    const reply = chat.replyTo({ page, requestId, threadId: conversationId || 'default' }, 'business')
    const message = sanitizeJsonText(start.message)
    const facts = { backend: 'business-cloud', businessId, workspaceId, messageLen: message.length }

    void runRemoteTurn(needs, reply, facts, async throwIfStopped => {
      const { backendUrl, authToken: token } = await account.mainAccountForRequest(start.backendUrl)
      if (!businessId || DOTS.test(businessId))
        throw new Error('Cloud workspace is missing its business binding. Reconnect the workspace.')
      if (!workspaceId)
        throw new Error(
          'Cloud workspace is missing its computer workspace binding. Reconnect it from Search cloud folders.',
        )
      const route = `/api/business/${encodeURIComponent(businessId)}/chat`
      const body = {
        message,
        workspace_id: workspaceId,
        session_id: conversationId,
        ...(await workerFor(start)),
        max_turns: MAX_TURNS,
      }
      throwIfStopped()

      const options = { method: 'POST', token, body, timeoutMs: START_TIMEOUT_MS }
      const { execution_id } = recordOf(await backend.apiJson(backendUrl, route, options))
      if (!execution_id) throw new Error('Business computer did not return an execution id.')
      throwIfStopped()

      const executionId = String(execution_id)
      const query = new URLSearchParams({
        execution_id: executionId,
        workspace_id: workspaceId,
        from_index: '0',
      })
      await backend.streamSseGet(backendUrl, `${route}/stream?${query}`, {
        token,
        onRequest: request => requests.trackActiveRequest(requestId, request),
        onEvent: event => isRecord(event) && reply.tell(event as TarquenEvent),
      })
      return { ok: true, executionId }
    })
  }

  return { name: 'business', starts: { startBusinessChat } } as const satisfies EngineLane
}
