/** A turn on a business's cloud computer: one call starts an execution there, a second follows its events. */
import type { BusinessChatStartPayload, TarquenEvent } from '../../../types'
import { isRecord } from '../../base/json/json'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { EngineLane } from '../../chat/lane'
import type { Page } from '../../security/pages'
import type { CloudEngineNeeds } from '../cloudEngine'
import { isBusinessId, runBusinessExecution } from './businessExecution'
import { runRemoteTurn } from './runRemoteTurn'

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
      if (!isBusinessId(businessId))
        throw new Error('Cloud workspace is missing its business binding. Reconnect the workspace.')
      if (!workspaceId)
        throw new Error(
          'Cloud workspace is missing its computer workspace binding. Reconnect it from Search cloud folders.',
        )
      const worker = await workerFor(start)
      throwIfStopped()

      const executionId = await runBusinessExecution(backend, {
        backendUrl,
        token,
        businessId,
        workspaceId,
        sessionId: conversationId,
        message,
        worker,
        withoutId: 'Business computer did not return an execution id.',
        onStarted: throwIfStopped,
        onRequest: request => requests.trackActiveRequest(requestId, request),
        onEvent: event => isRecord(event) && reply.tell(event as TarquenEvent),
      })
      return { ok: true, executionId }
    })
  }

  return { name: 'business', starts: { startBusinessChat } } as const satisfies EngineLane
}
