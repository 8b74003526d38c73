/**
 * The model's responses on one connection. Its calls run one after another and each only once, although the service
 * tells of a call twice. Once the connection is no longer the current one, nothing here has any effect.
 */
import { messageOf } from '../../../lib/base/errors'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { isLiveConfig } from './config'
import type { VoiceEvent } from './events'
import type { VoiceSessionOptions, VoiceSnapshot } from './session'
import type { VoiceToolCall } from './tools'
import type { VoiceTransport } from './transport'

const LONGEST_TRANSCRIPT = 8000
const UNFINISHED = 'The voice agent could not finish this request. Check the task before retrying.'
const TRANSCRIPT_EVENT = /^response\.(?:output_)?(?:text|audio_transcript)\.(delta|done)$/

export type ToolCallUpdate = Omit<VoiceToolCall, 'sequence' | 'startedAt' | 'finishedAt' | 'durationMs'>

export interface ResponsesNeeds {
  transport: VoiceTransport
  isCurrent(): boolean
  options(): VoiceSessionOptions
  snapshot(): VoiceSnapshot
  publish(change: Partial<VoiceSnapshot>): void
  emit(event: VoiceEvent): void
  record(call: ToolCallUpdate): void
  report(message: string, options: { disconnect: boolean }): void
}

export type Responses = ReturnType<typeof createResponses>

export function createResponses(needs: ResponsesNeeds) {
  const { transport, isCurrent, options, snapshot, publish, emit, record, report } = needs
  const isLive = () => isLiveConfig(snapshot().sessionConfig)
  const seenCalls = new Set<string>()
  const completed = new Set<string>()
  const responsesWithCalls = new Set<string>()
  const responseOfDelegation = new Map<string, string>()
  let chain = Promise.resolve()
  /** The ids of running responses. They end when the service says so, even if steps below still wait for a tool. */
  const running = new Set<string>()
  /** Responses that report the results of calls. Results of their own calls stay unsaid. */
  const followUps = new Set<string>()
  let asked: 'response' | 'follow-up' | undefined
  let isResponseOwed = false
  /** The service refuses a second response while one is requested or running. */
  const isResponding = () => asked !== undefined || running.size > 0

  function begin(id: string): void {
    running.add(id)
    if (asked === 'follow-up') followUps.add(id)
    asked = undefined
  }

  function end(id: string): void {
    if (!running.delete(id)) running.clear()
    enqueue(() => complete(id))
  }

  function enqueue(step: () => void | Promise<void>): void {
    chain = chain
      .then(() => (isCurrent() ? step() : undefined))
      .catch(error => console.error('[voice] A step of the conversation failed', error))
  }

  function handle(event: VoiceEvent) {
    const response = recordOf(event.response)
    const spoken = TRANSCRIPT_EVENT.exec(textOf(event.type))?.[1]
    if (spoken === 'done') return publish({ transcript: firstText(event, ['transcript', 'text']) })
    if (spoken || event.type === 'session.output_transcript.delta')
      return publish({ transcript: (snapshot().transcript + textOf(event.delta)).slice(-LONGEST_TRANSCRIPT) })
    switch (event.type) {
      case 'response.event':
        return handleDelegated(recordOf(event.event), textOf(event.delegation_id))
      case 'response.created':
        begin(textOf(response.id))
        return publish({ transcript: '', activity: 'processing' })
      case 'response.output_item.done':
        return takeUp(recordOf(event.item), textOf(event.response_id))
      case 'response.done':
        for (const item of listOf(response.output)) takeUp(recordOf(item), textOf(response.id))
        return end(textOf(response.id))
      case 'error':
        return report(messageOf(event.error, 'Voice server error.'), { disconnect: isLive() })
    }
  }

  function handleDelegated(event: VoiceEvent, delegation: string) {
    const response = recordOf(event.response)
    const id = textOf(response.id) || textOf(event.response_id) || responseOfDelegation.get(delegation) || ''
    switch (event.type) {
      case 'response.created':
        responseOfDelegation.set(delegation, id)
        begin(id)
        return publish({ activity: 'processing' })
      case 'response.output_item.done':
        return takeUp(recordOf(event.item), id)
      case 'response.completed':
        if (!id || completed.has(id)) return
        completed.add(id)
        return end(id)
      case 'response.failed':
      case 'response.incomplete':
      case 'response.cancelled':
        return report(messageOf(response.error, UNFINISHED), { disconnect: true })
    }
  }

  function takeUp(item: Fields, responseId: string): void {
    const callId = firstText(item, ['call_id', 'id']) || `call-${Date.now()}`
    if (item.type !== 'function_call' || seenCalls.has(callId)) return
    seenCalls.add(callId)
    responsesWithCalls.add(responseId)
    enqueue(() => run(callId, item, responseId))
  }

  async function run(callId: string, item: Fields, responseId: string): Promise<void> {
    const name = textOf(item.name) || 'unknown_tool'
    const written = textOf(item.arguments) || '{}'
    const call = { id: callId, name, ...(responseId && { responseId }) }
    const tool = options().tools?.find(tool => tool.name === name)
    let args: unknown = written
    if (!tool) {
      const output = { ok: false, error: `No tool registered for ${name}.` }
      transport.sendFunctionResult(callId, output)
      return record({ ...call, status: 'skipped', args, output })
    }
    let output: unknown
    try {
      args = tool.parseArguments(written)
      publish({ activity: 'executing' })
      emit({ type: 'voice.tool.started', callId, name, args })
      options().onToolStart?.({ callId, name, args })
      record({ ...call, status: 'running', args })
      output = await tool.execute(args)
    } catch (thrown) {
      if (!isCurrent()) return
      const error = { message: messageOf(thrown, 'The tool failed.') }
      transport.sendFunctionResult(callId, { ok: false, error: error.message })
      emit({ type: 'voice.tool.failed', callId, name, args, error })
      options().onToolError?.({ callId, name, args, error })
      return record({ ...call, status: 'error', args, error })
    }
    if (!isCurrent()) return
    transport.sendFunctionResult(callId, output)
    emit({ type: 'voice.tool.succeeded', callId, name, args, output })
    options().onToolSuccess?.({ callId, name, args, output })
    record({ ...call, status: 'success', args, output })
  }

  function complete(responseId: string): void {
    // A call may lack its response's id.
    const hadCalls = [responseId, ''].filter(id => responsesWithCalls.delete(id)).length > 0
    const isFollowUp = followUps.delete(responseId)
    if (!hadCalls && (isLive() || snapshot().sessionConfig.outputMode === 'tool-only'))
      emit({ type: 'voice.no_action' })
    const speaksResults = isLive() || (options().postToolResponse && !isFollowUp)
    if (isResponseOwed || (hadCalls && speaksResults)) request('follow-up')
    else if (!isResponding() && snapshot().activity !== 'error') publish({ activity: 'listening' })
  }

  /** Requests a response now, or after the running one. */
  function request(kind: 'response' | 'follow-up'): void {
    isResponseOwed = isResponding()
    if (isResponseOwed) return
    asked = kind
    transport.requestResponse()
  }

  return { handle, requestResponse: () => request('response') }
}
