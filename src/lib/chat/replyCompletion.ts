import type { NuvroTurnReceipt, TarquenEvent, ToolCallEvent, ToolResult, ToolResultEvent } from '../../types'
import { hasText, listOf } from '../base/json/fields'
import type { TurnReply } from './turnReply'

export const EMPTY_REPLY_MESSAGE =
  'Nuvro did not send an answer this time. Send it again, or switch to Nuvro 2.5.'

export interface CompletedReply {
  /** The answer to show. */
  text: string
  /** What was streamed must give way to `text`. */
  replacement: boolean
  ok: boolean
  error?: 'empty_reply'
}

/**
 * Watches one turn's stream to say at its end whether the person got an answer, and which. Only what the chat can
 * show counts: a receipt or a tool call alone is none. Events of a remote engine arrive unchecked.
 */
export function createReplyCompletion() {
  let text = ''
  let lastReceipt: NuvroTurnReceipt | undefined
  let toolOutputShown = false
  const toolCalls = new Set<unknown>()

  function noteToolResult(result: ToolResult | ToolResultEvent) {
    const known = namesOf(result).some(name => toolCalls.has(name))
    if (known && hasText(result.content)) toolOutputShown = true
  }

  function observe(event: TarquenEvent): void {
    if (!isObject(event)) return
    switch (event.type) {
      case undefined:
        if ('chunk' in event && typeof event.chunk === 'string') text += event.chunk
        break
      case 'text_delta':
        if (typeof event.content === 'string') text += event.content
        break
      case 'text_reset':
        text = ''
        break
      case 'result':
        if (hasText(event.result)) text = event.result
        break
      case 'receipt':
        lastReceipt = event.receipt
        break
      case 'tool_call':
        for (const name of namesOf(event)) toolCalls.add(name)
        break
      case 'assistant_blocks':
        for (const block of listOf(event.blocks)) if (block?.type === 'tool_use') toolCalls.add(block.id)
        break
      case 'tool_result':
        noteToolResult(event)
        break
      case 'tool_results':
        for (const result of listOf(event.results)) if (isObject(result)) noteToolResult(result)
        break
    }
  }

  function finish(receipt = lastReceipt): CompletedReply {
    const final = hasText(receipt?.final) ? receipt.final : ''
    const answer = final || text
    if (!hasText(answer) && !toolOutputShown)
      return { text: EMPTY_REPLY_MESSAGE, replacement: true, ok: false, error: 'empty_reply' }
    return { text: answer, replacement: final !== '', ok: true }
  }

  return { observe, finish }
}

/** Where the finished answer is not what was streamed, the window's text gives way to it. */
export function tellReplacement(
  reply: Pick<TurnReply, 'tell'>,
  { replacement, text, ok }: CompletedReply,
): void {
  if (!replacement) return
  reply.tell({ type: 'text_reset' })
  reply.tell({ type: 'result', result: text, is_error: !ok })
}

/** A call and its result may name each other by any of three ids; the tool's name serves where there is none. */
function namesOf(event: ToolCallEvent | ToolResult | ToolResultEvent): unknown[] {
  const { id, tool_use_id, tool_call_id, tool, name } = event as ToolCallEvent
  const ids = [id, tool_use_id, tool_call_id].filter(Boolean)
  return ids.length > 0 ? ids : [tool || name || 'tool']
}

const isObject = (value: unknown) => typeof value === 'object' && value !== null
