/** Chats on `qv`. What it prints are chat events already; only its receipt is taken out and kept. */
import type { QvChatStartPayload, TarquenEvent } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { type Fields, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { SESSION_LOST } from '../../chat/sharedTexts'
import type { Page } from '../../security/pages'
import type { TurnReceipts } from '../../threads/turnReceipts'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EnginePrograms } from '../engineProgram'
import { spawnQvStreamTurn } from './qvTurn'
import { sessionFile } from './sessions'

export interface QvLaneNeeds {
  env: NodeJS.ProcessEnv
  /** Where `qv` keeps its sessions. */
  stateRoot: string
  chat: Pick<Chat, 'replyTo'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
  programs: Pick<EnginePrograms, 'start'>
  receipts: Pick<TurnReceipts, 'normalizeTurnReceipt' | 'persistAndEmitReceipt'>
  chatFolder: ChatFolder
  findQv: () => Promise<string>
}

export function createQvLane(needs: QvLaneNeeds) {
  const { env, stateRoot, chat, requests, programs, receipts, chatFolder, findQv } = needs

  async function startQvChat(start: QvChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const threadId = trimmedTextOf(start.threadId) || requestId
    const reply = chat.replyTo({ page, requestId, threadId }, 'qv')
    const cwd = await chatFolder(start.cwd, page)
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)
    if (start.needsSession && !(await pathExistsAsync(sessionFile(stateRoot, start.resumeSessionId))))
      return reply.fail(SESSION_LOST)

    const stop = new AbortController()
    const handle = { destroy: () => stop.abort(), closed: false }
    requests.trackActiveRequest(requestId, handle)

    const onEvent = (event: Fields): void => {
      if (event.type === 'receipt' && isRecord(event.receipt)) {
        const status = event.receipt.success === false ? 'error' : 'ok'
        const meta = { requestId, threadId, workspace: cwd, source: 'qv_cli', status }
        receipts.persistAndEmitReceipt(page, requestId, receipts.normalizeTurnReceipt(event.receipt, meta))
      } else if (event.type) reply.tell(event as unknown as TarquenEvent)
    }

    try {
      const outcome = await spawnQvStreamTurn(programs, {
        ...start,
        prompt: sanitizeJsonText(start.message),
        qvBin: (await findQv()) || 'qv',
        cwd,
        env,
        timeoutMs: undefined,
        signal: stop.signal,
        onEvent,
      })
      if (outcome.ok || outcome.aborted) reply.end({ ok: outcome.ok, aborted: !outcome.ok })
      else reply.fail(outcome.error)
    } finally {
      handle.closed = true
      requests.clearActiveRequest(requestId)
      requests.abortedRequests.delete(requestId)
    }
  }

  return { name: 'qv', starts: { startQvChat } } satisfies EngineLane
}
