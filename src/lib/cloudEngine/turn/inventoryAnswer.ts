import {
  formatWorkspaceInventory,
  listWorkspaceInventoryAsync,
} from '../../engines/localTools/workspaceInventory'
import type { TurnTools } from '../cloudEngine'
import { buildNuvro2DesktopComputerContext, buildNuvro2DesktopToolRuntime } from '../context/computerContext'
import type { AskedTurn } from './prepareTurn'

const SOURCE = 'desktop_workspace_inventory'

/** Which files there are, this computer knows by itself: no model is asked and nothing is charged. */
export async function answerWithInventory(
  { reply, prompt, model, workDir, conversationKey, startedAt }: AskedTurn,
  { chat, receipts, requests }: Pick<TurnTools, 'chat' | 'receipts' | 'requests'>,
): Promise<void> {
  const { page, requestId, threadId } = reply
  const answer = formatWorkspaceInventory(workDir, await listWorkspaceInventoryAsync(workDir))
  if (requests.abortedRequests.delete(requestId)) return reply.stopped()

  chat.markTurnStart(requestId, {
    backend: 'nuvro2-local-inventory',
    messageLen: prompt.length,
    model,
    conversationId: conversationKey,
    maxTurns: 0,
  })
  reply.tell({ type: 'text_start', index: 0 })
  reply.tell({ type: 'text_delta', content: answer, index: 0 })
  const receipt = receipts.normalizeTurnReceipt(null, {
    requestId,
    threadId,
    model,
    workspace: workDir,
    prompt,
    status: 'ok',
    success: true,
    source: SOURCE,
    final: answer,
    computer_context: buildNuvro2DesktopComputerContext({
      requestedLocalComputer: true,
      canSendLocalWorkspace: true,
      workDir,
      backendSource: 'desktop_inventory',
    }),
    tool_runtime: buildNuvro2DesktopToolRuntime({ active: true, workDir, status: 'desktop_inventory' }),
    stream_timing: {
      pre_stream_ms: 0,
      first_event_ms: 0,
      system_init_ms: null,
      first_text_ms: 0,
      retry_count: 0,
      desktop_total_ms: Date.now() - startedAt,
    },
  })
  receipts.persistAndEmitReceipt(page, requestId, receipt)
  reply.end({ ok: true, backend_stream: false, source: SOURCE })
}
