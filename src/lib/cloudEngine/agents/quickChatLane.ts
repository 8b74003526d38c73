/** A quick chat with one of the person's cloud agents: one request, whose answer is the stream. */
import type { RemoteChatStartPayload, TarquenEvent } from '../../../types'
import { eventOfFrame } from '../../backend/sseFrames'
import { messageOf } from '../../base/errors'
import { trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { EngineLane } from '../../chat/lane'
import { createReplyCompletion, tellReplacement } from '../../chat/replyCompletion'
import type { Page } from '../../security/pages'
import type { CloudEngineNeeds } from '../cloudEngine'
import { runRemoteTurn } from './runRemoteTurn'

const SILENCE_MS = 45_000
const TIMED_OUT = 'Nuvro 2.5 timed out after 45s. Try again with a shorter prompt or switch engines.'

/** It becomes a part of the route. */
const AGENT_ID = /^(?!\.\.?$)[\w.-]{1,128}$/

export function createQuickChatLane(needs: CloudEngineNeeds) {
  const { account, backend, chat, requests, resolveDesktopCodexModel } = needs

  async function agentFor(named: string | undefined, backendUrl: string, token: string): Promise<string> {
    const agentId = named || (await account.getDefaultAgentId(backendUrl, token))
    if (!agentId)
      throw new Error('Nuvro 2.5 needs a Nuvro agent. Re-check session or create an agent in Nuvro.')
    if (!AGENT_ID.test(trimmedTextOf(agentId))) throw new Error('Invalid Nuvro agent id.')
    return agentId.trim()
  }

  function startChat(start: RemoteChatStartPayload & { requestId: string }, page: Page): void {
    const { requestId, conversationId } = start
    const reply = chat.replyTo({ page, requestId, threadId: conversationId || 'default' }, 'remote')
    const message = sanitizeJsonText(start.message)

    void runRemoteTurn(
      needs,
      reply,
      { backend: 'remote', messageLen: message.length },
      async throwIfStopped => {
        const { backendUrl, authToken: token } = await account.mainAccountForRequest(start.backendUrl)
        const route = `/api/agent/${await agentFor(start.agentId, backendUrl, token)}/quick-chat`
        const body = {
          message,
          conversation_id: conversationId,
          save_chat: true,
          model: await resolveDesktopCodexModel(start.model),
          reasoning_effort: start.reasoningEffort || 'low',
          verbosity: start.verbosity || 'low',
          fast_mode: start.fastMode !== false,
        }
        throwIfStopped()

        const completion = createReplyCompletion()
        await backend
          .streamFrames(backendUrl, route, {
            body,
            token,
            timeoutMs: SILENCE_MS,
            onRequest: request => requests.trackActiveRequest(requestId, request),
            onFrame(frame) {
              const event = eventOfFrame(frame)
              if (!isRecord(event)) return
              completion.observe(event as TarquenEvent)
              reply.tell(event as TarquenEvent)
            },
          })
          .catch(error => {
            throw messageOf(error).startsWith(`${route} timed out`) ? new Error(TIMED_OUT) : error
          })
        const answer = completion.finish()
        tellReplacement(reply, answer)
        return { ok: answer.ok, error: answer.error }
      },
    )
  }

  return { name: 'remote', starts: { startChat } } as const satisfies EngineLane
}
