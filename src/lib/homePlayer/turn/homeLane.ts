/**
 * Runs a turn on this Mac's model and reports it to the window. It calls no backend, and saves nothing between turns.
 */
import type { HomeChatStartPayload } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import { messageOf } from '../../base/errors'
import { hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Chat } from '../../chat/chat'
import { STOPPED_BY_USER } from '../../chat/sharedTexts'
import type { TurnReply } from '../../chat/turnReply'
import {
  buildNuvro2MemberBriefing,
  loadNuvro2MemberIdentity,
  memberSlugForNuvro2Turn,
} from '../../cloudEngine/context/memberBriefing'
import { loadNuvro2TeamSnapshot } from '../../cloudEngine/context/teamSnapshot'
import type { Page } from '../../security/pages'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { ModelMessage } from '../helper/protocol'
import { asStep, stoppable } from '../helper/stoppable'
import type { HomePlayer } from '../homePlayer'
import { HOME_NEEDS_SETTLING, HOME_PLAYER_BACKEND, HOME_PLAYER_SLUG, HOME_TURN_FAILED } from '../identity'
import { HISTORY_CHARS, HISTORY_TURNS } from '../knobs/limits'
import type { HomeMail } from '../mail/homeMail'
import type { DraftListeners } from './homeDraft'
import { type HomeTurnResult, type Opener, runHomeTurn } from './homeTurn'

export interface HomeLaneNeeds extends Pick<HomeMail, 'readHomeMail'> {
  getHomePlayer: () => HomePlayer
  opener: Opener
  chat: Pick<Chat, 'markTurnStart' | 'replyTo'>
  requests: Pick<RequestRegistry, 'trackActiveRequest' | 'clearActiveRequest' | 'abortedRequests'>
  /** Null for a project without a folder on this computer. */
  projectFolderOf: (projectId?: string) => Promise<string | null>
  /** Called for each finished answer, to count it. */
  noteHomeJob: () => void
  logTelemetry: LogTelemetry
}

export function createHomeLane(needs: HomeLaneNeeds) {
  const { chat, requests, logTelemetry } = needs

  /** In another teammate's room the model speaks as that teammate, without the person's mail. */
  async function voiceOf({ memberSlug, projectId }: HomeChatStartPayload, threadId: string) {
    const slug = memberSlugForNuvro2Turn(threadId, memberSlug)
    if (!slug || slug === HOME_PLAYER_SLUG) return { personalTools: true, mail: await needs.readHomeMail() }
    const cwd = await needs.projectFolderOf(projectId)
    if (!cwd) throw new Error('Local model needs a local project workspace.')
    const [member, board] = await Promise.all([
      loadNuvro2MemberIdentity({ cwd, memberSlug: slug, threadId }),
      loadNuvro2TeamSnapshot(cwd, { canUseTools: false }),
    ])
    const briefing = buildNuvro2MemberBriefing(member, { supportsHandoff: false })
    return {
      personalTools: false,
      name: member?.name,
      memberContext: [briefing, board].filter(Boolean).join('\n\n'),
    }
  }

  /** Only the log gets the error's own text. A broken runtime brings the setup card back. */
  async function tellFailure(player: HomePlayer, reply: TurnReply, failure: unknown): Promise<void> {
    const isReady = (await player.recheck()).state === 'ready'
    logTelemetry('home_player_error', {
      requestId: reply.requestId,
      message: messageOf(failure).slice(0, 300),
      probe: isReady ? 'ok' : player.lastFailure().slice(0, 300),
    })
    const { model } = player.installation
    reply.fail(isReady ? HOME_TURN_FAILED : HOME_NEEDS_SETTLING, { ok: false, aborted: false, model })
  }

  return async function startHomeChat(start: HomeChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const threadId = start.threadId || 'default'
    const startedAt = Date.now()
    const player = needs.getHomePlayer()
    const { model } = player.installation
    const history = historyOf(start.messages)
    const messageLen = history.at(-1)?.content.length ?? 0
    chat.markTurnStart(requestId, { backend: HOME_PLAYER_BACKEND, model, threadId, messageLen })

    const reply = chat.replyTo({ page, requestId, threadId }, HOME_PLAYER_BACKEND)
    const { listeners, said } = streamTo(reply)
    const tellResult = (result: string) =>
      reply.tell({ type: 'result', result, session_id: null, duration_ms: Date.now() - startedAt })

    const { child, done } = stoppable(async signal => {
      if (history.at(-1)?.role !== 'user') throw new Error('Nothing to answer.')
      const voice = await voiceOf(start, threadId)
      const owner = sanitizeJsonText(textOf(start.ownerName)).trim().slice(0, 60)
      const target = textOf(start.draftTarget).slice(0, 200)
      return asStep(signal, () =>
        runHomeTurn({ player, history, owner, target, ...voice, ...needs.opener, ...listeners }),
      )
    })
    requests.trackActiveRequest(requestId, { destroy: child.destroy, closed: false })
    try {
      const result = await done
      tellResult(said())
      reply.end({ ok: true, model, ...factsOf(result) })
      needs.noteHomeJob()
    } catch (failure) {
      if (!requests.abortedRequests.has(requestId)) return await tellFailure(player, reply, failure)
      tellResult(STOPPED_BY_USER)
      reply.end({ ok: false, aborted: true, model })
    } finally {
      requests.clearActiveRequest(requestId)
      requests.abortedRequests.delete(requestId)
    }
  }
}

const historyOf = (messages: unknown): ModelMessage[] =>
  listOf(messages)
    .map(recordOf)
    .flatMap(({ role, content }): ModelMessage[] =>
      (role === 'user' || role === 'assistant') && hasText(content)
        ? [{ role, content: sanitizeJsonText(content.slice(0, HISTORY_CHARS)) }]
        : [],
    )
    .slice(-HISTORY_TURNS)

function streamTo({ tell }: TurnReply) {
  let said = ''
  const listeners: DraftListeners = {
    onText(content) {
      said += content
      tell({ type: 'text_delta', content, index: 0 })
    },
    onReset(text) {
      said = ''
      tell({ type: 'text_reset', reason: 'cap' })
      listeners.onText(text)
    },
    onDraft: card => tell({ type: 'home_draft', ...card }),
    onNote: note => tell({ type: 'home_draft_note', ...note }),
  }
  return { listeners, said: () => said }
}

function factsOf({ tokens, tokens_per_sec, path, drafted, open }: HomeTurnResult) {
  const failedOpen = open?.kind === 'none' ? 'not-found' : 'failed'
  return {
    completion_tokens: tokens,
    tokens_per_sec,
    home_path: path,
    ...(drafted && { home_draft: true }),
    ...(open && { home_open: open.ok ? 'opened' : failedOpen }),
  }
}
