/** One reply while it streams: every event of its turn lands here, in order, and changes its message. */
import type { Message, TarquenEvent, ToolCall, ToolCallEvent, ToolUseBlock } from '../../../../types'
import {
  endHelperObservation,
  engineHandoffFromTool,
  recordEngineHandoffResult,
  updateChatHelpers,
} from '../../helpers'
import { endsWithStoppedLine } from '../drafts/interruptedText'
import type { ChatNeighbours } from '../neighbours'
import { addClosingLine, applyFinalResult, liftClosingOptions } from './finalResult'
import { formatReplyText } from './reconcile'
import { appendStreamText, newStreamMemory } from './streamText'
import { addToolCall, finishToolCalls, markCancelledPermission, markDeclined, replaceCall } from './toolParts'

export interface StreamingReplyNeeds {
  message: Message
  tools: Pick<ChatNeighbours, 'describeTool' | 'recordComputerResult'>
  /** The engine or member that answers, as hand-offs name it. */
  caller: string
  now: () => number
}

export interface StreamingReply {
  readonly message: Message
  /** The engine's session, for the next turn; null where the engine keeps none. */
  readonly sessionId: string | null | undefined
  apply(event: TarquenEvent): void
  /** The turn is over. `failure` is the sentence that the person reads when it went wrong. */
  finish(failure?: string): Message
}

type TypedEvent = Extract<TarquenEvent, { type: string }>
type Steps = {
  [Type in TypedEvent['type']]?: (message: Message, event: Extract<TypedEvent, { type: Type }>) => Message
}

export function createStreamingReply({
  message: first,
  tools,
  caller,
  now,
}: StreamingReplyNeeds): StreamingReply {
  let message = first
  let sessionId: string | null | undefined
  let memory = newStreamMemory()
  /** What the engine itself said went wrong. The lane's own sentence, if one comes, reads better. */
  let engineFailure: string | undefined
  /** The status label that stays after the reply's end. All others only told of its progress. */
  let lastingLabel = first.origin === 'voice' ? first.statusLabel : undefined

  /** Types that aren't named here change nothing: remote engines send more than a window knows. */
  const steps: Steps = {
    system_init: noteSession,
    text_delta: (reply, { content }) => appendStreamText(reply, content, memory),
    text_reset(reply) {
      memory = newStreamMemory()
      return { ...reply, text: '', parts: reply.parts?.filter(part => part.type === 'tool') }
    },
    progress_text: (reply, { content }) => ({ ...reply, statusLabel: content }),
    thinking_start: reply => (reply.thinking ? { ...reply, thinking: `${reply.thinking}\n\n` } : reply),
    thinking_delta: (reply, { content }) => ({ ...reply, thinking: (reply.thinking ?? '') + content }),
    assistant_blocks: (reply, { blocks }) => blocks.reduce(startTool, reply),
    tool_call: (reply, event) => startTool(reply, blockOf(event)),
    tool_results: (reply, { results }) =>
      results.reduce((known, result) => endTool(known, result.tool_use_id, result), reply),
    tool_result: (reply, event) => endTool(reply, idOf(event), event),
    options: (reply, { options, prompt }) => ({
      ...reply,
      serverOptions: options,
      serverOptionsPrompt: prompt,
    }),
    codex_helpers: (reply, { updates }) => ({
      ...reply,
      helpers: updateChatHelpers(reply.helpers ?? [], updates),
    }),
    codex_goal: (reply, { goal }) => ({ ...reply, codexGoal: goal }),
    status(reply, { kind, message: line, escalation }) {
      if (kind !== 'escalation') return line ? { ...reply, statusLabel: line } : reply
      lastingLabel = line
      return { ...reply, statusLabel: line, statusKind: kind, escalation }
    },
    cloud_computer: (reply, { state, elapsedMs = 0, expectedMs = 40_000 }) => ({
      ...reply,
      cloudWake:
        state === 'waking' ? (reply.cloudWake ?? { startedAt: now() - elapsedMs, expectedMs }) : undefined,
    }),
    receipt: (reply, { receipt }) => ({ ...reply, receipt }),
    home_draft: (reply, { type: _, ...draft }) => ({ ...reply, meta: { ...reply.meta, homeDraft: draft } }),
    home_draft_note: (reply, { note, flagged = [] }) =>
      reply.meta?.homeDraft
        ? { ...reply, meta: { ...reply.meta, homeDraft: { ...reply.meta.homeDraft, note, flagged } } }
        : reply,
    result(reply, event) {
      noteSession(reply, event)
      engineFailure = event.is_error ? (event.result ?? '') : undefined
      return {
        ...(event.is_error ? reply : applyFinalResult(reply, event.result ?? '')),
        ...(event.cost_usd !== undefined && { cost: event.cost_usd }),
        ...(event.duration_ms !== undefined && { durationMs: event.duration_ms }),
      }
    },
  }

  function noteSession(reply: Message, { session_id }: { session_id?: string | null }): Message {
    if (session_id !== undefined) sessionId = session_id
    return reply
  }

  function startTool(reply: Message, block: ToolUseBlock): Message {
    const handoff = engineHandoffFromTool(block, caller)
    const call: ToolCall = {
      ...tools.describeTool(block),
      id: block.id,
      done: false,
      ...(handoff && { handoff, startedAt: now() }),
    }
    const told = block.isUpdate && reply.toolCalls?.find(({ id, done }) => id === block.id && !done)
    if (told) return replaceCall(reply, told, call)
    return addToolCall(reply, call, block.tool)
  }

  function endTool(reply: Message, id: string, { content, is_error = false, declined }: ToolEnd): Message {
    const answered = recordEngineHandoffResult(reply, id, content, is_error)
    const seen = tools.recordComputerResult(answered, id, content, is_error)
    const finished = finishToolCalls(seen, [id], is_error ? [id] : [], now())
    return declined ? markDeclined(finished, id) : markCancelledPermission(finished, id, content)
  }

  return {
    get message() {
      return message
    },
    get sessionId() {
      return sessionId
    },
    apply(event) {
      if (event.type !== undefined) {
        const step = steps[event.type] as ((reply: Message, event: TypedEvent) => Message) | undefined
        if (step) message = step(message, event)
      } else if ('chunk' in event) message = appendStreamText(message, event.chunk, memory)
      else if ('status' in event) message = { ...message, statusLabel: event.status }
    },
    finish(failure = engineFailure) {
      const ended = failure ? addClosingLine(message, formatReplyText(failure)) : message
      const { cloudWake: _, ...reply } = liftClosingOptions(ended)
      const turnOutcome = outcomeOf(reply, failure !== undefined)
      message = {
        ...reply,
        pending: false,
        statusLabel: lastingLabel,
        turnOutcome,
        ...(failure && turnOutcome === 'failed' && { failure: formatReplyText(failure) }),
        ...(reply.helpers && { helpers: endHelperObservation(reply.helpers) }),
      }
      return message
    },
  }
}

interface ToolEnd {
  content?: unknown
  is_error?: boolean
  declined?: boolean
}

/** Remote engines name a call by any of three ids, or only by its tool. */
const idOf = (event: Omit<ToolCallEvent, 'type'>): string =>
  event.id || event.tool_use_id || event.tool_call_id || event.tool || event.name || ''

const blockOf = (event: ToolCallEvent): ToolUseBlock => ({
  type: 'tool_use',
  id: idOf(event),
  tool: event.tool || event.name || 'tool',
  input: event.input ?? {},
})

function outcomeOf(reply: Message, hasFailed: boolean): Message['turnOutcome'] {
  if (endsWithStoppedLine(reply.text ?? '')) return 'stopped'
  if (hasFailed) return 'failed'
  const lastCall = reply.toolCalls?.at(-1)
  return lastCall?.choices?.length || lastCall?.plan ? 'needs_you' : 'done'
}
