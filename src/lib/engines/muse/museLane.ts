/** Chats on Muse, which is asked from this computer with the person's own key. It keeps no session and has no tools. */
import type { MuseChatStartPayload } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { Settings } from '../../application/settings'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { STOPPED_BY_USER } from '../../chat/sharedTexts'
import type { TurnReply } from '../../chat/turnReply'
import type { Page } from '../../security/pages'
import type { TurnReceipts } from '../../threads/turnReceipts'
import type { AcpNeighbours } from '../acp/neighbours'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import { readMuseKey } from './museKey'
import { askMuse, MUSE_MODEL, MuseFailure, type TokenCounts } from './museService'

/** For the whole turn, however lively it is. */
const TURN_LIMIT_MS = 300_000

export interface MuseLaneNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'museUrl'>
  chat: Pick<Chat, 'replyTo' | 'markTurnStart' | 'markTurnEnd'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
  receipts: Pick<TurnReceipts, 'normalizeTurnReceipt' | 'persistAndEmitReceipt'>
  chatFolder: ChatFolder
  members: AcpNeighbours['members']
  turnLimitMs?: number
}

interface MuseTurn {
  reply: TurnReply
  startedAt: number
  /** A stop, the time limit and the quit all end a turn through this. */
  signal: AbortSignal
  counts: TokenCounts
}

export function createMuseLane(needs: MuseLaneNeeds) {
  const { chat, requests, receipts, turnLimitMs = TURN_LIMIT_MS } = needs

  async function startMuseChat(start: MuseChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const threadId = start.threadId || 'default'
    const reply = chat.replyTo({ page, requestId, threadId }, 'muse')
    const cwd = await needs.chatFolder(start.cwd)
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)

    chat.markTurnStart(requestId, {
      backend: 'muse',
      model: MUSE_MODEL,
      threadId,
      messageLen: start.message?.length,
    })
    const cancel = new AbortController()
    const turn: MuseTurn = { reply, startedAt: Date.now(), signal: cancel.signal, counts: {} }
    requests.trackActiveRequest(requestId, { destroy: () => cancel.abort(), closed: false })
    const timer = setTimeout(
      () => cancel.abort(new MuseFailure('Muse timed out after 300 seconds.')),
      turnLimitMs,
    )
    try {
      succeed(turn, await answer(turn, start, cwd))
    } catch (error) {
      fail(turn, cancel.signal.reason ?? error)
    } finally {
      clearTimeout(timer)
      requests.clearActiveRequest(requestId)
      requests.abortedRequests.delete(requestId)
    }
  }

  async function answer(turn: MuseTurn, { message, memberSlug }: MuseChatStartPayload, cwd: string) {
    const { reply, signal } = turn
    const key = readMuseKey(needs.home, needs.env)
    if (!key) throw new MuseFailure('Muse key missing. Add api_key to ~/.nuvro/muse.json.')
    const room = { cwd, threadId: reply.threadId, memberSlug }
    const { outboundMessage: prompt } = await needs.members.withMemberBriefing(
      sanitizeJsonText(message),
      room,
    )
    signal.throwIfAborted()
    reply.tell({ type: 'system_init', session_id: null, model: MUSE_MODEL, cwd })

    let whole = ''
    for await (const { text, counts } of askMuse({ baseUrl: needs.settings.museUrl, key, prompt, signal })) {
      if (reply.page.isDestroyed()) throw new Error('Nobody reads the answer any more.')
      Object.assign(turn.counts, counts)
      whole += text
      if (text) reply.tell({ type: 'text_delta', content: text, index: 0 })
    }
    return whole
  }

  function succeed(turn: MuseTurn, result: string): void {
    record(turn, 'ok')
    turn.reply.tell({ type: 'result', result, session_id: null })
    turn.reply.end({})
  }

  function fail(turn: MuseTurn, error: unknown): void {
    const { reply, startedAt } = turn
    if (requests.abortedRequests.has(reply.requestId)) {
      record(turn, 'interrupted')
      reply.tell({ type: 'result', result: STOPPED_BY_USER, duration_ms: Date.now() - startedAt })
      reply.end({})
    } else {
      record(turn, 'error')
      reply.fail(error instanceof MuseFailure ? error.message : 'Muse request failed. Please try again.')
    }
  }

  /** The log and the receipt, before the window hears of the end. */
  function record({ reply, startedAt, counts }: MuseTurn, status: 'ok' | 'error' | 'interrupted'): void {
    const { page, requestId, threadId } = reply
    const ok = status === 'ok'
    chat.markTurnEnd(requestId, {
      ok,
      ...(!ok && { aborted: status === 'interrupted' }),
      model: MUSE_MODEL,
      ...counts,
    })
    const receipt = receipts.normalizeTurnReceipt(
      { usage: counts, backend: 'muse' },
      {
        requestId,
        threadId,
        model: `meta:${MUSE_MODEL}`,
        source: 'muse',
        status,
        success: ok,
        latency_ms: Date.now() - startedAt,
      },
    )
    receipts.persistAndEmitReceipt(page, requestId, receipt)
  }

  return { name: 'muse', starts: { startMuseChat } } satisfies EngineLane
}
