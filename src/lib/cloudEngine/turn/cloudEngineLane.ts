/**
 * Chats with the product's own engine. Its model runs at the backend; this side prepares a turn, streams it to the
 * window, and hands the tools that the backend asks for to this computer.
 */
import type { Nuvro2ChatStartPayload } from '../../../types'
import { friendlyNuvro2Error } from '../../backend/failureWording'
import { isDirectoryAsync } from '../../base/files/fileProbes'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { EngineLane } from '../../chat/lane'
import { UNAPPROVED_FOLDER } from '../../engines/chatFolder'
import type { Page } from '../../security/pages'
import type { TurnTools } from '../cloudEngine'
import { buildNuvro2DesktopToolRuntime } from '../context/computerContext'
import { isFileInventoryPrompt, userIntentMessage } from '../routing/turnRouting'
import { typedWords } from '../routing/typedWords'
import { DEFAULT_MODEL } from '../tiers'
import { answerWithInventory } from './inventoryAnswer'
import { type AskedTurn, type PreparedTurn, prepareTurn } from './prepareTurn'
import { streamTurn } from './streamTurn'

const NO_EXECUTOR = 'local_workspace_runtime_unavailable'

export function createCloudEngineLane(tools: TurnTools) {
  const { chat, chatFolder, folderTrust, receipts, requests } = tools

  async function startNuvro2Chat(start: Nuvro2ChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const reply = chat.replyTo({ page, requestId, threadId: start.threadId || 'default' }, 'nuvro2')
    const workDir = await chatFolder(start.cwd)
    if (workDir === null) return reply.fail(UNAPPROVED_FOLDER)
    // A commit, for example, runs the repository's hooks. A plan runs no command.
    if (start.useTools && !start.planMode) await folderTrust.askBeforeCommands(workDir, page)

    const prompt = sanitizeJsonText(start.message)
    const said = start.userMessage ?? userIntentMessage(prompt)
    const asked: AskedTurn = {
      start,
      reply,
      prompt,
      workDir,
      startedAt: Date.now(),
      intent: typedWords(said),
      model: start.model || DEFAULT_MODEL,
      conversationKey: start.conversationId || reply.threadId,
      workDirExists: await isDirectoryAsync(workDir),
    }
    // What is quoted may ask for a list, or name the file or the word that the person looks for.
    const wantsList = asked.intent === said.trim() && isFileInventoryPrompt(said)
    if (start.useTools && asked.workDirExists && wantsList) return answerWithInventory(asked, tools)

    const turn = await prepareTurn(asked, tools)
    // Stopped while it was being prepared: nothing has left this computer, and nothing will.
    if (requests.abortedRequests.delete(requestId)) return reply.stopped()
    chat.markTurnStart(requestId, turn.facts)
    if (start.useTools && !turn.canSendLocalWorkspace) refuseWithoutExecutor(turn)
    else void streamTurn(turn, tools)
  }

  function refuseWithoutExecutor({ reply, receiptBase, workDir, backend }: PreparedTurn): void {
    const error = friendlyNuvro2Error(new Error(NO_EXECUTOR))
    const receipt = receipts.normalizeTurnReceipt(null, {
      ...receiptBase,
      status: 'error',
      success: false,
      error,
      source: NO_EXECUTOR,
      tool_runtime: buildNuvro2DesktopToolRuntime({ active: false, workDir, status: 'runtime_unavailable' }),
    })
    receipts.persistAndEmitReceipt(reply.page, reply.requestId, receipt)
    reply.fail(error, { backendUrl: backend.url, backendSource: backend.source })
  }

  return {
    name: 'nuvro2',
    starts: { startNuvro2Chat },
    stop: requestId => requests.activeNuvro2Turns.get(requestId)?.stop?.(),
  } as const satisfies EngineLane
}
