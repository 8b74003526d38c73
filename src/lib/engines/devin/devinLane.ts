/**
 * Chats on Devin. Each keeps one process, however long it is quiet, until its folder, the trust in that or its model
 * changes, or a turn is stopped or fails. Devin works without asking: its sessions bypass permissions, and what it still
 * asks for is granted.
 */
import type { DevinChatStartPayload } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { RunningWork } from '../../application/requests/runningWork'
import { isSwitchedOn } from '../../application/settings'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { SESSION_LOST } from '../../chat/sharedTexts'
import type { TurnReply } from '../../chat/turnReply'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import { type AcpAgent, startAcpAgent } from '../acp/acpAgent'
import { isCrash } from '../acp/acpClient'
import { cutShortLine } from '../acp/acpFailures'
import { initializeAcpSession, type LostResume, setSessionMode } from '../acp/acpSession'
import type { AcpNeighbours } from '../acp/neighbours'
import { withNuvroBrowserPreference } from '../browserPreference'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EnginePrograms } from '../engineProgram'
import type { EngineSearch } from '../findEngine'
import { errorDetailOf, formatLocalEngineError } from '../localEngineError'
import { runSelfTestTurn } from '../selfTestTurn'

const DEVIN = { id: 'devin', label: 'Local Devin' }
const DEVIN_TURN_TIMEOUT_MS = 10 * MINUTE_MS
/** Devin complains of these in turns that go well. */
const HARMLESS = /Failed to connect to MCP server|Connection refused|mcp_description_cache/i

export interface DevinLaneNeeds {
  env: NodeJS.ProcessEnv
  appVersion: string
  agentPathEnv: AgentPathEnv
  chat: Pick<Chat, 'replyTo' | 'markTurnStart'>
  requests: Pick<RequestRegistry, 'abortedRequests'>
  runningWork: Pick<RunningWork, 'enter'>
  programs: Pick<EnginePrograms, 'start' | 'programsLeftOut'>
  search: Pick<EngineSearch, 'findDevinBinaryAsync'>
  chatFolder: ChatFolder
  folderTrust: Pick<FolderTrust, 'isTrusted'>
  noteResumeLost: (lost: LostResume) => void
  neighbours: Pick<AcpNeighbours, 'browser'>
}

/** Put into `chats` before its process starts, so that a stop or a second start sees the turn. */
interface DevinChat {
  threadId: string
  cwd: string
  isTrusted: boolean
  /** See `EnginePrograms`. */
  programsLeftOut: string
  model: string
  reply?: TurnReply
  agent?: AcpAgent
  sessionId?: string
  /** Something was said in that session. */
  hasHeard?: boolean
  hasBrowserTools?: boolean
}

export function createDevinLane(needs: DevinLaneNeeds) {
  const { chat, requests, search, neighbours } = needs
  const chats = new Map<string, DevinChat>()
  const serving = (requestId: string) =>
    [...chats.values()].find(({ reply }) => reply?.requestId === requestId)
  const isCurrent = (devin: DevinChat) => chats.get(devin.threadId) === devin

  async function startDevinChat(start: DevinChatStartPayload, page: Page): Promise<void> {
    const { requestId, resume } = start
    const threadId = start.threadId || 'default'
    const reply = chat.replyTo({ page, requestId, threadId }, 'devin')
    const cwd = await needs.chatFolder(start.cwd, page)
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)
    const isTrusted = await needs.folderTrust.isTrusted(cwd)
    const message = sanitizeJsonText(start.message)
    if (isSwitchedOn(needs.env.TARQUEN_FAKE_DEVIN)) {
      const turn = { backend: 'devin', model: 'devin', cwd, message, text: 'FAKE_DEVIN_OK', result: '' }
      return runSelfTestTurn(needs, reply, turn)
    }

    if (requests.abortedRequests.delete(requestId)) return reply.stopped()
    chat.markTurnStart(requestId, {
      backend: 'devin',
      threadId,
      messageLen: message.length,
      resumed: !!resume,
    })
    if (chats.get(threadId)?.reply) return reply.fail('devin is already running a turn', { busy: true })

    const folder = { cwd, isTrusted, programsLeftOut: needs.programs.programsLeftOut(cwd) }
    const devin = chatFor({ threadId, ...folder, model: trimmedTextOf(start.model) }, resume)
    devin.reply = reply
    try {
      await converse(devin, reply, message, start)
    } catch (error) {
      if (!isCurrent(devin)) return
      stopDevin(devin)
      if (devin.sessionId && isCrash(error)) reply.fail(error.message, { exitCode: error.exitCode })
      else reply.fail(formatLocalEngineError('devin', error), { errorDetail: errorDetailOf(error) })
    } finally {
      devin.reply = undefined
      requests.abortedRequests.delete(requestId)
    }
  }

  function chatFor(fresh: DevinChat, resume?: string | null): DevinChat {
    const { threadId, cwd, isTrusted, programsLeftOut, model } = fresh
    const known = chats.get(threadId)
    const suits =
      known?.cwd === cwd &&
      known.isTrusted === isTrusted &&
      known.programsLeftOut === programsLeftOut &&
      (!model || model === known.model)
    // A desk begins new conversations under the same id.
    const goesOn = !known?.hasHeard || known.sessionId === resume
    if (suits && goesOn && !known.agent?.isClosed()) return known
    if (known) stopDevin(known)
    chats.set(threadId, fresh)
    return fresh
  }

  async function converse(
    devin: DevinChat,
    reply: TurnReply,
    message: string,
    { resume, needsSession }: DevinChatStartPayload,
  ) {
    if (!devin.agent) await launch(devin, resume)
    const { agent, sessionId, model, cwd } = devin
    if (!agent || !sessionId) return
    if (needsSession && sessionId !== resume) return reply.fail(SESSION_LOST)
    await setSessionMode(agent, sessionId, 'bypass')
    if (!isCurrent(devin)) return

    reply.tell({ type: 'system_init', session_id: sessionId, model: model || 'devin', cwd })
    // A resumed session has read the note.
    const isNews = devin.hasBrowserTools && sessionId !== resume
    const text = isNews ? withNuvroBrowserPreference(message) : message
    const prompt = { sessionId, text, timeoutMs: DEVIN_TURN_TIMEOUT_MS, tell: reply.tell }
    devin.hasHeard = true
    const { stopReason, usage } = await agent.prompt(prompt)
    const cutShort = cutShortLine(DEVIN, stopReason)
    if (cutShort) return reply.fail(cutShort, { stopReason, usage })
    reply.tell({ type: 'result', result: '', session_id: sessionId })
    reply.end({ ok: true, stopReason, usage })
  }

  /** Starts nothing for a turn that was stopped while the program was looked for. */
  async function launch(devin: DevinChat, resume?: string | null): Promise<void> {
    const { cwd, isTrusted, model, threadId } = devin
    const [command, mcpServers] = await Promise.all([
      search.findDevinBinaryAsync(),
      // Without the browser beside the chat Devin still does the rest.
      neighbours.browser.agentBrowserMcpServers({ threadId, folder: cwd, engine: 'devin' }).catch(() => []),
    ])
    if (!isCurrent(devin)) return
    devin.agent = startAcpAgent(needs.programs, {
      engine: DEVIN,
      command,
      args: [
        ...(model ? ['--model', model] : []),
        ...(isTrusted ? [] : ['--respect-workspace-trust', 'true']),
        'acp',
      ],
      cwd,
      env: needs.agentPathEnv(),
      ignoreStderrPattern: HARMLESS,
      unsupported: 'Unsupported Devin ACP request',
      grant: selectDevinPermissionOption,
    })
    const { appVersion, noteResumeLost } = needs
    const options = { engine: DEVIN, appVersion, cwd, resume, model, mcpServers, noteResumeLost }
    devin.hasBrowserTools = mcpServers.length > 0
    devin.sessionId = (await initializeAcpSession(devin.agent, options)).id
  }

  function stopDevin({ threadId, agent }: DevinChat): void {
    chats.delete(threadId)
    agent?.kill()
  }

  function stop(requestId: string): void {
    const devin = serving(requestId)
    if (!devin) return
    devin.reply?.stopped()
    stopDevin(devin)
  }

  needs.runningWork.enter('devin', {
    serves: requestId => serving(requestId) !== undefined,
    end: () => chats.forEach(stopDevin),
  })

  return { name: 'devin', starts: { startDevinChat }, stop } satisfies EngineLane
}

function selectDevinPermissionOption(request: Fields): unknown {
  const options = listOf(request.options).map(recordOf)
  const ofKind = (wanted: string) => options.find(({ kind }) => trimmedTextOf(kind).toLowerCase() === wanted)
  return (ofKind('allow_always') ?? ofKind('allow_once'))?.optionId
}
