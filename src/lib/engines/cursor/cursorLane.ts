/** The lane's entry: begins a turn, hands it to the place where it runs, and forgets it however it ends. */
import type { CursorChatStartPayload, CursorWorkspaceExecutionTarget } from '../../../types'
import type { CursorRun } from '../../application/requests/runs'
import { friendlyCursorError } from '../../backend/failureWording'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { EngineLane } from '../../chat/lane'
import { shouldUseDesktopCursorLocalSdk } from '../../productCli/cursorReadiness'
import type { Page } from '../../security/pages'
import { UNAPPROVED_FOLDER } from '../chatFolder'
import { runCloudCursorTurn, runCursorCloudWorkspaceTurn } from './cloudTurns'
import type { ToolContexts } from './context/toolContext'
import type { CursorNeeds } from './cursor'
import { type CursorTurn, tellWholeReply } from './cursorTurn'
import { normalizeCursorWorkspaceExecutionTarget } from './executionTarget'
import { runLocalCursorTurn } from './localTurn'
import { DEFAULT_CURSOR_PRESET } from './presets'

export function createCursorLane(needs: CursorNeeds, toolContexts: ToolContexts) {
  const { account, activeCursorRuns, chat, requests } = needs

  async function startCursorChat(start: CursorChatStartPayload, page: Page): Promise<void> {
    const { requestId, workspaceKind } = start
    const threadId = start.threadId || 'default'
    const reply = chat.replyTo({ page, requestId, threadId }, 'cursor')
    const running: CursorRun = { tellStopped: () => reply.stopped() }
    const isOver = () => !activeCursorRuns.has(requestId)
    activeCursorRuns.set(requestId, running)
    try {
      if (requests.abortedRequests.has(requestId)) return reply.stopped()
      const cwd = await needs.chatFolder(start.cwd, page)
      if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)
      const config = await account.getConfigPayloadAsync({ includeCli: false })
      if (isOver()) return

      const model = start.model || DEFAULT_CURSOR_PRESET
      const message = sanitizeJsonText(start.message)
      const target = normalizeCursorWorkspaceExecutionTarget(start.workspaceExecutionTarget, {
        workspaceKind,
        cwd,
      })
      const facts = { threadId, messageLen: message.length, model, workspaceExecutionTarget: target }
      chat.markTurnStart(requestId, { backend: 'cursor', ...facts })
      await runAt(target, {
        start,
        reply,
        config,
        cwd,
        model,
        message,
        startedAt: Date.now(),
        running,
        isOver,
      })
    } catch (error) {
      if (!isOver()) reply.fail(friendlyCursorError(error))
    } finally {
      activeCursorRuns.delete(requestId)
      requests.clearActiveRequest(requestId)
      requests.abortedRequests.delete(requestId)
      chat.clearRendererSendFailure(requestId)
    }
  }

  async function runAt(target: CursorWorkspaceExecutionTarget, turn: CursorTurn): Promise<void> {
    if (target === 'local_desktop') {
      const isAllowed = shouldUseDesktopCursorLocalSdk(needs.env)
      return isAllowed ? runLocalCursorTurn(needs, toolContexts, turn) : explainLocalSdkIsOff(turn)
    }
    if (!turn.config.authToken)
      return turn.reply.fail('Sign in to Nuvro to use Nuvro Code Fast.', { errorClass: 'auth' })
    return (target === 'cloud_workspace' ? runCursorCloudWorkspaceTurn : runCloudCursorTurn)(needs, turn)
  }

  function explainLocalSdkIsOff(turn: CursorTurn): void {
    const { reply, cwd, model } = turn
    const source = 'cursor_local_desktop_unavailable'
    const error = 'local_cursor_runtime_unavailable'
    tellWholeReply(needs, turn, {
      sessionId: `${source}-${reply.requestId}`,
      text: cursorLocalDesktopUnavailableMessage(cwd),
      facts: { source, sdk_runtime: 'local_desktop', workspace_execution_target: 'local_desktop', cwd },
      receipt: { workspace: cwd, status: 'blocked', success: false, source, error },
    })
    reply.end({ error, model, backend_stream: false, source, uses_backend_key: false })
  }

  function stop(requestId: string): void {
    const running = activeCursorRuns.get(requestId)
    if (!running) return
    activeCursorRuns.delete(requestId)
    running.reportStopped?.()
    running.cancel?.()
    running.tellStopped()
    chat.clearRendererSendFailure(requestId)
  }

  return { name: 'cursor', starts: { startCursorChat }, stop } satisfies EngineLane
}

const cursorLocalDesktopUnavailableMessage = (cwd: string) =>
  [
    `Nuvro Code Fast is pointed at a local Desktop project: ${cwd}.`,
    'This turn cannot be moved to cloud scratch because scratch would not read or modify that project.',
    'The local Cursor SDK path is disabled on this Mac. Re-enable it by removing TARQUEN_CURSOR_LOCAL_SDK=0, or choose an explicit cloud workspace/scratch target.',
  ].join('\n\n')
