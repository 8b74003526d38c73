/**
 * An agent program as a chat meets it. What it tells during a prompt becomes chat events. What it tells at other times
 * is dropped, above all the old conversation that it plays back while it loads a session.
 */
import type { TarquenEvent } from '../../../types'
import { type Fields, recordOf } from '../../base/json/fields'
import type { JsonRpc, RpcMessage } from '../../base/process/jsonRpc'
import type { EnginePrograms } from '../engineProgram'
import { type AcpClient, type AcpClientOptions, createAcpStdioClient } from './acpClient'
import { acpPermissionIsAgentQuestion, createUpdateState, normalizeAcpSessionUpdate } from './sessionUpdates'

const METHOD_NOT_FOUND = -32601

export interface AcpAgentOptions extends Omit<AcpClientOptions, 'label' | 'onRequest' | 'onNotification'> {
  engine: { id: string; label: string }
  /** Goes before the method of a request that we don't serve. */
  unsupported?: string
  /** The id of the option that grants a permission request. Without one the request is cancelled. */
  grant?: (request: Fields) => unknown
  /** Sees every session update as it came, in and out of turns. */
  onUpdate?: (update: Fields) => void
}

export interface Prompt {
  sessionId: string
  text: string
  timeoutMs: number
  /** The limit counts silence, not the whole time. */
  idle?: boolean
  tell: (event: TarquenEvent) => void
}

export interface AcpAgent extends AcpClient {
  prompt(prompt: Prompt): Promise<{ stopReason?: string; usage?: unknown }>
}

export function startAcpAgent(programs: Pick<EnginePrograms, 'start'>, options: AcpAgentOptions): AcpAgent {
  const { engine, unsupported = 'Unsupported ACP request', grant, onUpdate } = options
  const state = createUpdateState(`${engine.id}_tool`, options.env)
  let tell: Prompt['tell'] | undefined

  function onNotification({ method, params }: RpcMessage): void {
    if (method !== 'session/update') return
    const update = recordOf(recordOf(params).update)
    onUpdate?.(update)
    const event = tell && normalizeAcpSessionUpdate(update, state)
    if (event) tell?.(event)
  }

  function onRequest({ id, method, params }: RpcMessage, rpc: JsonRpc): void {
    const answer =
      method === 'session/request_permission'
        ? { result: { outcome: decide(recordOf(params)) } }
        : { error: { code: METHOD_NOT_FOUND, message: `${unsupported}: ${method}` } }
    // A program that has gone waits for no answer.
    rpc.write({ id, ...answer }).catch(() => {})
  }

  function decide(request: Fields) {
    const optionId = grant?.(request)
    if (optionId) return { outcome: 'selected', optionId }
    if (tell && !acpPermissionIsAgentQuestion(request)) {
      const id = `${engine.id}_permission_${state.toolSeq++}`
      const content = acpPermissionCancelText(engine.label)
      const input = { status: 'cancelled' }
      tell({ type: 'assistant_blocks', blocks: [{ type: 'tool_use', tool: 'Permission', input, id }] })
      tell({ type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: id, content }] })
    }
    return { outcome: 'cancelled' }
  }

  const client = createAcpStdioClient(programs, { ...options, label: engine.id, onNotification, onRequest })
  return {
    ...client,
    async prompt({ sessionId, text, timeoutMs, idle, ...turn }) {
      tell = turn.tell
      state.words = undefined
      try {
        const prompt = [{ type: 'text', text }]
        return await client.request('session/prompt', { sessionId, prompt }, timeoutMs, { idle })
      } finally {
        tell = undefined
      }
    },
  }
}

const acpPermissionCancelText = (label: string) =>
  `${label} permission request cancelled by Nuvro. Run the agent in its terminal for interactive approvals.`
