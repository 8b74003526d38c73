/** Turns an agent's session updates into chat events. Agents don't agree on names, so most fields have several. */
import { isDeepStrictEqual } from 'node:util'
import type { TarquenEvent } from '../../../types'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { claudeLimitStatus } from '../claude/claudeEvents'

/** Codex writes this warning into its reply. */
const CODEX_MODEL_METADATA_NOTICE_RE =
  /Model metadata for \S+ not found\. Defaulting to fallback metadata(?:; this can degrade performance and cause issues)?\.?/i

const ID_FIELDS = ['id', 'toolCallId', 'tool_call_id']
const OUTPUT_FIELDS = ['rawOutput', 'output', 'result']

/** Lives as long as the agent's process. */
export interface UpdateState {
  /** Begins the ids of tool calls that come without one. */
  toolPrefix: string
  toolSeq: number
  /** Tool calls that are still open, by id. */
  openCalls: Map<string, { tool: string; status: string; input: Fields }>
  /** The message whose words the turn has told last. A tool's card parts it from the next by itself. */
  words?: { messageId: unknown; isOver: boolean }
  debug: boolean
}

export const createUpdateState = (toolPrefix: string, env: NodeJS.ProcessEnv = {}): UpdateState => ({
  toolPrefix,
  toolSeq: 1,
  openCalls: new Map(),
  debug: Boolean(env.TARQUEN_DEBUG_ACP),
})

export function normalizeAcpSessionUpdate(update: Fields, state: UpdateState): TarquenEvent | null {
  const limit = claudeLimitStatus(recordOf(update._meta)['_claude/rateLimit'])
  if (limit) return { status: limit }

  const chunk = (type: 'text_delta' | 'thinking_delta', raw: unknown): TarquenEvent | null => {
    const content = acpRenderableText(raw, state)
    return content ? { type, content, index: 0 } : null
  }
  switch (kindOf(update)) {
    case 'agent_message_chunk':
      return inParagraphs(
        chunk('text_delta', update.content ?? update.agentMessageChunk ?? update.agent_message_chunk),
        update.messageId,
        state,
      )
    case 'plan':
      if (state.words) state.words.isOver = true
      return null
    case 'agent_thought_chunk':
      if (state.words) state.words.isOver = true
      return chunk('thinking_delta', update.content ?? update.agentThoughtChunk ?? update.agent_thought_chunk)
    case 'tool_call':
      state.words = undefined
      return toolCall(update, state)
    case 'tool_call_update':
      return toolResult(update, state)
    default:
      return null
  }
}

/** The window joins the text of a reply, which may be several messages. */
function inParagraphs(
  event: TarquenEvent | null,
  messageId: unknown,
  state: UpdateState,
): TarquenEvent | null {
  if (event?.type !== 'text_delta') return event
  const { words } = state
  state.words = { messageId, isOver: false }
  const isNext = words && (words.isOver || words.messageId !== messageId)
  return isNext ? { ...event, content: `\n\n${event.content}` } : event
}

/** A question or a plan comes as a permission request too. The chat shows it as a card, and the next message answers. */
export function acpPermissionIsAgentQuestion(request: Fields): boolean {
  const tool = request.toolCall ?? request.tool_call
  if (!isRecord(tool)) return false
  const name = textOf(tool.name) || claudeToolName(tool) || claudeToolName(request)
  return name === 'AskUserQuestion' || name === 'ExitPlanMode'
}

/** Work that goes on after the turn, and would die with the agent's process. */
export function isBackgroundToolUpdate(update: Fields): boolean {
  if (!['tool_call', 'tool_call_update'].includes(kindOf(update))) return false
  const tool = toolOf(update)
  if (inputOf(tool).run_in_background === true) return true
  return [tool, update].some(part => {
    const response = recordOf(claudeMetaOf(part).toolResponse)
    return (
      claudeToolName(part) === 'Monitor' ||
      Boolean(response.backgroundTaskId ?? response.background_task_id) ||
      response.isAsync === true ||
      response.status === 'async_launched' ||
      recordOf(recordOf(recordOf(part._meta).jetbrains).air).backgrounded === true
    )
  })
}

function toolCall(update: Fields, state: UpdateState): TarquenEvent {
  const call = toolOf(update)
  const id = firstText(call, ID_FIELDS) || `${state.toolPrefix}_${state.toolSeq++}`
  const tool =
    firstText(call, ['name', 'toolName', 'tool_name']) ||
    claudeToolName(call) ||
    claudeToolName(update) ||
    textOf(call.kind) ||
    'Tool'
  const input = inputOf(call)
  state.openCalls.set(id, { tool, status: textOf(call.status), input })
  return { type: 'assistant_blocks', blocks: [{ type: 'tool_use', tool, input, id }] }
}

/** Some agents announce a call before its input is written, and repeat the input with each line of output. */
function laterInput(id: string, call: Fields, state: UpdateState): TarquenEvent | null {
  const open = state.openCalls.get(id)
  const input = inputOf(call)
  if (!open || Object.keys(input).length === 0 || isDeepStrictEqual(input, open.input)) return null
  open.input = input
  const { tool } = open
  return { type: 'assistant_blocks', blocks: [{ type: 'tool_use', tool, input, id, isUpdate: true }] }
}

/** Progress closes no row. Older agents tell no status at all: with them, output does. */
function toolResult(update: Fields, state: UpdateState): TarquenEvent | null {
  const call = toolOf(update)
  const id = firstText(call, ID_FIELDS) || firstText(update, ['toolCallId', 'tool_call_id'])
  const status = textOf(call.status) || state.openCalls.get(id)?.status
  const isOver = status
    ? status === 'completed' || status === 'failed'
    : OUTPUT_FIELDS.some(name => name in call) || 'content' in update
  if (!id) return null
  if (!isOver) return laterInput(id, call, state)

  state.openCalls.delete(id)
  const outputs = [...OUTPUT_FIELDS.map(name => call[name]), update.output, update.result, update.content]
  const content = outputs.map(normalizeAcpTextContent).find(Boolean) ?? 'tool completed without output'
  return {
    type: 'tool_results',
    results: [
      { type: 'tool_result', tool_use_id: id, content, ...(status === 'failed' && { is_error: true }) },
    ],
  }
}

function acpRenderableText(content: unknown, { debug }: UpdateState): string {
  const text = normalizeAcpTextContent(content)
  const shown = stripCodexModelMetadataNotice(text)
  if (debug && shown !== text) console.debug('[acp] suppressed codex model metadata notice')
  return shown
}

/** Images, diffs, terminals and links have no text. */
export function normalizeAcpTextContent(content: unknown): string {
  if (Array.isArray(content)) return content.map(normalizeAcpTextContent).join('')
  if (!isRecord(content)) return textOf(content)
  if (typeof content.text === 'string') return content.text
  return content.type === 'content' ? normalizeAcpTextContent(content.content) : textOf(content.content)
}

function stripCodexModelMetadataNotice(text: string): string {
  const notice = CODEX_MODEL_METADATA_NOTICE_RE.exec(text)
  if (!notice) return text
  const before = text.slice(0, notice.index)
  const after = text.slice(notice.index + notice[0].length)
  if (!before.trim()) return after.trim() ? after.replace(/^(?:\r?\n)+/, '') : ''
  return after.trim() ? before + after : before.replace(/(?:\r?\n)+$/, '')
}

const kindOf = (update: Fields) => firstText(update, ['sessionUpdate', 'type', 'kind'])
const toolOf = (update: Fields) => recordOf(update.toolCall ?? update.tool_call ?? update)
const inputOf = (tool: Fields) => recordOf(tool.rawInput ?? tool.input ?? tool.args ?? tool.arguments)
const claudeMetaOf = (part: Fields) => recordOf(recordOf(part._meta).claudeCode)
const claudeToolName = (part: Fields) => textOf(claudeMetaOf(part).toolName)
