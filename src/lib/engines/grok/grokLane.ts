/** Chats on Grok: one process for each turn, whose whole output is the answer. It keeps no session. */
import type { GrokChatStartPayload } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import { isSwitchedOn } from '../../application/settings'
import { codeOf } from '../../base/errors'
import { trimmedTextOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import type { TurnReply } from '../../chat/turnReply'
import type { Page } from '../../security/pages'
import type { AcpNeighbours } from '../acp/neighbours'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EnginePrograms } from '../engineProgram'
import type { EngineSearch } from '../findEngine'
import { errorDetailOf, formatLocalEngineError } from '../localEngineError'
import { runSelfTestTurn } from '../selfTestTurn'
import { DEFAULT_GROK_MODEL, grokSpawnArgs } from './grokProgram'

/** The prompt is one argument, and the system limits those. */
const TOO_LONG = 'This message is too long for Grok. Shorten it, or pick another model.'

export interface GrokLaneNeeds {
  env: NodeJS.ProcessEnv
  agentPathEnv: AgentPathEnv
  chat: Pick<Chat, 'replyTo' | 'markTurnStart'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
  programs: Pick<EnginePrograms, 'start'>
  search: Pick<EngineSearch, 'findGrokBinaryAsync'>
  chatFolder: ChatFolder
  neighbours: Pick<AcpNeighbours, 'members'>
}

export function createGrokLane(needs: GrokLaneNeeds) {
  const { chat, requests, programs, search, neighbours } = needs

  async function startGrokChat(start: GrokChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const threadId = start.threadId || 'default'
    const reply = chat.replyTo({ page, requestId, threadId }, 'grok')
    const cwd = await needs.chatFolder(start.cwd, page)
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)
    const { outboundMessage: message, memberSlug } = await neighbours.members.withMemberBriefing(
      sanitizeJsonText(start.message),
      { cwd, threadId, memberSlug: start.memberSlug },
    )
    if (isSwitchedOn(needs.env.TARQUEN_FAKE_GROK)) {
      const text = 'FAKE_GROK_OK'
      const turn = { backend: 'grok', model: DEFAULT_GROK_MODEL, cwd, message, text, result: text }
      return runSelfTestTurn(needs, reply, turn)
    }

    const command = await search.findGrokBinaryAsync()
    if (requests.abortedRequests.delete(requestId)) return reply.stopped()
    const chosen = trimmedTextOf(start.model)
    const model = chosen || DEFAULT_GROK_MODEL
    const member = memberSlug && { member_slug: memberSlug }
    chat.markTurnStart(requestId, { backend: 'grok', threadId, messageLen: message.length, model, ...member })
    reply.tell({ type: 'system_init', session_id: null, model, cwd, print_mode: true })
    try {
      await run(reply, command, grokSpawnArgs(message, chosen), cwd)
    } catch (error) {
      const line = codeOf(error) === 'E2BIG' ? TOO_LONG : formatLocalEngineError('grok', error)
      reply.fail(line, { errorDetail: errorDetailOf(error) })
    } finally {
      requests.clearActiveRequest(requestId)
      requests.abortedRequests.delete(requestId)
    }
  }

  async function run(reply: TurnReply, command: string, args: string[], cwd: string): Promise<void> {
    const output: string[] = []
    const options = { cwd, env: needs.agentPathEnv(), onOutput: (text: string) => output.push(text) }
    const program = requests.trackActiveRequest(reply.requestId, programs.start(command, args, options))
    const exitCode = await program.exit
    if (requests.abortedRequests.has(reply.requestId)) return reply.stopped({ exitCode })

    const answer = output.join('').replaceAll('\r', '').trim()
    if (exitCode !== 0) {
      const errorDetail = errorDetailOf(program.complaint() || answer || `grok exited ${exitCode}`)
      return reply.fail(formatLocalEngineError('grok', errorDetail), { errorDetail, exitCode })
    }
    if (answer) {
      reply.tell({ type: 'text_start', index: 0 })
      reply.tell({ type: 'text_delta', content: answer, index: 0 })
    }
    reply.tell({ type: 'result', result: answer, session_id: null })
    reply.end({ ok: true, exitCode })
  }

  return { name: 'grok', starts: { startGrokChat } } satisfies EngineLane
}
