/** The tool calls of a reply: each is one card, shown where the engine made the call. */
import type { Message, MessagePart, ToolCall, ToolResult } from '../../../../types'
import { isMadeFrom, uniqueId } from './uniqueId'

type ToolPart = Extract<MessagePart, { type: 'tool' }>

/** Adds a call. Engines announce some calls more than once; the same call stays one card. */
export function addToolCall(message: Message, call: ToolCall, fallbackId: string): Message {
  const calls = message.toolCalls ?? []
  const wanted = call.id || fallbackId || call.label || 'tool'

  const watched = calls.find(known => known.id === wanted && isWatched(known))
  if (watched) return replaceCall(message, watched, { ...call, id: wanted })

  const announced = call.id && calls.find(known => isMadeFrom(known.id, wanted) && known.label === call.label)
  if (announced)
    return call.done && !announced.done
      ? replaceCall(message, announced, { ...call, id: announced.id })
      : message

  return withCall(message, { ...call, id: uniqueId(wanted, calls) })
}

/** Marks the calls whose results have arrived. */
export function finishToolCalls(
  message: Message,
  resultIds: readonly string[],
  failedIds: readonly string[],
  nowMs: number,
): Message {
  let finished = message
  for (const id of resultIds)
    if (id.trim()) finished = finishToolCall(finished, id, failedIds.includes(id), nowMs)
  return finished
}

/** Marks a call whose reply had ended before. Without such a call it is the very same list. */
export function finishLateCall(
  messages: Message[],
  { tool_use_id: id, is_error = false, declined }: ToolResult,
  nowMs: number,
): Message[] {
  const index = messages.findLastIndex(({ toolCalls = [] }) =>
    toolCalls.some(call => !call.done && isMadeFrom(call.id, id)),
  )
  if (index < 0) return messages
  const finished = finishToolCalls(messages[index]!, [id], is_error ? [id] : [], nowMs)
  return messages.with(index, declined ? markDeclined(finished, id) : finished)
}

function finishToolCall(message: Message, id: string, hasFailed: boolean, nowMs: number): Message {
  const calls = message.toolCalls ?? []
  const named = calls.filter(call => isMadeFrom(call.id, id))
  const open = named.length > 0 ? named.find(call => !call.done) : onlyOpenCall(calls)
  if (open) {
    const done: ToolCall = { ...open, done: true, ...(hasFailed && { failed: true }) }
    if (done.handoff) done.endedAt ??= nowMs
    return replaceCall(message, open, done)
  }
  return named.length > 0 ? message : withCall(message, { id, label: id, done: true, streamResultOnly: true })
}

/** The call that has just failed under this id never ran. */
export function markDeclined(message: Message, id: string): Message {
  const call = message.toolCalls?.findLast(known => known.failed && isMadeFrom(known.id, id))
  return call ? replaceCall(message, call, { ...call, declined: true }) : message
}

/** An agent asked for a permission that no chat can give. Its row says so in the words of the result, and isn't work done. */
export function markCancelledPermission(message: Message, id: string, words: unknown): Message {
  const call = /_permission_\d+$/.test(id) && message.toolCalls?.findLast(known => known.id === id)
  if (!call || typeof words !== 'string') return message
  return replaceCall(message, call, { ...call, label: words, failed: true, declined: true })
}

/** A message of any age with unique ids and a part for each call. The very same message when it has them. */
export function normalizeToolParts(message: Message): Message {
  const { toolCalls = [], parts = [], text } = message
  const calls = withUniqueIds(toolCalls)
  const toolParts = parts.filter(part => part.type === 'tool')
  const isInOrder =
    toolParts.length === calls.length &&
    toolParts.every(({ id, tool }, index) => id === calls[index]!.id || tool.id === calls[index]!.id)

  if (isInOrder) {
    if (
      toolParts.every((part, index) => part.id === calls[index]!.id && isSameCall(part.tool, calls[index]!))
    )
      return calls === toolCalls ? message : { ...message, toolCalls: calls }
    let next = 0
    return {
      ...message,
      toolCalls: calls,
      parts: parts.map(part => (part.type === 'tool' ? toolPart(calls[next++]!) : part)),
    }
  }
  const texts = parts.filter(part => part.type === 'text')
  if (texts.length === 0 && text) texts.push({ id: 'text', type: 'text', text })
  return { ...message, toolCalls: calls, parts: [...texts, ...calls.map(toolPart)] }
}

/** The message with another version of one of its calls, in the list and in the part that shows it. */
export function replaceCall(message: Message, old: ToolCall, call: ToolCall): Message {
  return {
    ...message,
    toolCalls: message.toolCalls?.map(known => (known === old ? call : known)),
    parts: message.parts?.map(part => (part.type === 'tool' && part.id === old.id ? toolPart(call) : part)),
  }
}

const withCall = (message: Message, call: ToolCall): Message => ({
  ...message,
  toolCalls: [...(message.toolCalls ?? []), call],
  parts: [...(message.parts ?? []), toolPart(call)],
})

const toolPart = (tool: ToolCall): ToolPart => ({ id: tool.id!, type: 'tool', tool })

/** Steps on the person's computer report on themselves, under their own id; no other result ends them. */
const isWatched = (call: ToolCall) => call.computer !== undefined

/** Some engines don't repeat the call's id on its result. */
function onlyOpenCall(calls: readonly ToolCall[]): ToolCall | undefined {
  const open = calls.filter(call => !call.done && !isWatched(call))
  return open.length === 1 ? open[0] : undefined
}

function withUniqueIds(calls: ToolCall[]): ToolCall[] {
  const unique: ToolCall[] = []
  for (const call of calls) {
    const id = uniqueId(call.id || call.label || 'tool', unique)
    unique.push(id === call.id ? call : { ...call, id })
  }
  return unique.every((call, index) => call === calls[index]) ? calls : unique
}

/** A saved part holds a copy of its call. */
const isSameCall = (copy: ToolCall, call: ToolCall) =>
  copy === call || JSON.stringify(copy) === JSON.stringify(call)
