/**
 * A prepared turn, from its request to its end. The answer, a failure, a stop and a closed window may all come at once:
 * the first of them takes the turn off the list of running ones, and the others find it gone.
 */
import type { TarquenEvent } from '../../../types'
import { createReplaySafeSseEventHandler } from '../../backend/replayFilter'
import type { StreamEvent } from '../../backend/sseFrames'
import type { StreamRequest } from '../../backend/streamSsePost'
import { isRetryableSseTransportError } from '../../backend/transportError'
import { messageOf } from '../../base/errors'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { escalationStatus } from '../../chat/escalation'
import { createReplyCompletion } from '../../chat/replyCompletion'
import type { TurnTools } from '../cloudEngine'
import { classifyReceiptFailure } from '../receipts/receiptRules'
import { offeredReplies } from './offeredReplies'
import type { PreparedTurn } from './prepareTurn'
import { endAnswered, endFailed, endStopped } from './turnEndings'
import { createTurnRecord } from './turnRecord'

const NUVRO2_STREAM_RETRY_LIMIT = 1
const SILENCE_MS = 120_000

/** Never fails. */
export async function streamTurn(turn: PreparedTurn, tools: TurnTools): Promise<void> {
  const { chat, logTelemetry, neighbours, requests } = tools
  const { reply, backend } = turn
  const { page, requestId, threadId } = reply

  const googleContext = neighbours.google.googleContextForSender(page, turn.start.projectId)
  const connections = turn.needsConnectionContext
    ? tools.loadConnectionContext({
        ...backend.account,
        requestId,
        backendUrl: backend.url,
        canSendLocalWorkspace: turn.canSendLocalWorkspace,
      })
    : Promise.resolve(null)
  const record = createTurnRecord(turn, connections, tools)
  const completion = createReplyCompletion()
  const filter = createReplaySafeSseEventHandler(take)
  const stopper = new AbortController()
  let request: StreamRequest | undefined
  let receipt: Fields | undefined
  let hasBegun = false
  /** The backend has said that this is all of the answer. */
  let isComplete = false

  const isRunning = () => requests.activeNuvro2Turns.has(requestId)
  requests.activeNuvro2Turns.set(requestId, {
    startedAt: turn.startedAt,
    stop: () => end(() => endStopped(turn, record)),
  })

  try {
    const body = turn.body(await connections)
    if (!isWanted()) return
    record.markFirst('pre_stream_ms')
    await tools.backend.streamSsePostWithRetry(backend.url, '/api/nuvro2/turn', {
      body,
      token: backend.token,
      timeoutMs: SILENCE_MS,
      retries: NUVRO2_STREAM_RETRY_LIMIT,
      onRequest(sent) {
        request = sent
        requests.trackActiveRequest(requestId, { destroy: () => sent.destroy(), closed: false })
      },
      onRetry({ attempt, error }) {
        record.retries = attempt
        const { backend, backendSource } = turn.facts
        const retry = { requestId, threadId, backend, backendSource, attempt, error: messageOf(error) }
        logTelemetry('nuvro2_stream_retry', retry)
      },
      onEvent: event => isWanted() && (!isRecord(event) || filter(event)),
    })
    end(() => {
      const answer = completion.finish()
      // A proxy or a backend that restarts may close the stream in order.
      if (answer.ok && !receipt && !isComplete) endFailed(turn, record, cutShort())
      else endAnswered(turn, record, answer, receipt ?? {})
    })
  } catch (error) {
    const cause = hasBegun && isRetryableSseTransportError(error) ? cutShort(error) : error
    // A quit is no failure.
    end(() => chat.wasCutOff(requestId) || endFailed(turn, record, cause))
  } finally {
    requests.clearActiveRequest(requestId)
    requests.abortedRequests.delete(requestId)
  }

  function end(tell: () => unknown): void {
    if (!isRunning()) return
    requests.clearNuvro2Turn(requestId)
    stopper.abort()
    tell()
  }

  function isWanted(): boolean {
    if (page.isDestroyed()) end(() => reply.end({ ok: false, aborted: true, status: 'renderer_destroyed' }))
    return isRunning()
  }

  function take(event: StreamEvent): void {
    isComplete ||= event.status === 'complete' || event.type === 'result'
    if (event.status === 'complete') return
    hasBegun = true
    completion.observe(event as TarquenEvent)
    record.markFirst('first_event_ms')
    if (event.type === 'system_init') record.markFirst('system_init_ms')
    if (event.type === 'text_delta') record.markFirst('first_text_ms')
    if (event.type === 'progress_text') record.markFirst('first_progress_ms')

    if (event.type === 'tool_call_request') relay(event)
    else if (event.type === 'escalation') noteEscalation(event)
    else if (event.type === 'receipt') noteReceipt(recordOf(event.receipt))
    else if (event.type === 'text_reset')
      reply.tell({ type: 'text_reset', ...(textOf(event.reason) && { reason: textOf(event.reason) }) })
    else if (event.type === 'options')
      reply.tell({ ...event, type: 'options', options: offeredReplies(event.options) })
    else reply.tell(event as TarquenEvent)
  }

  /** The window hears nothing of it: the backend tells of the same step in events of its own. */
  function relay(event: StreamEvent): void {
    neighbours.desktopTools.handleNuvro2RemoteToolCall({
      event,
      requestId,
      googleContext,
      threadKey: threadId,
      workDir: turn.workDir,
      extraReadPaths: turn.readAllowlist,
      checkpoint: record.checkpoint,
      diffs: record.diffs,
      planMode: Boolean(turn.start.planMode),
      backendUrl: backend.url,
      token: backend.token,
      model: turn.model,
      userMessage: turn.intent,
      stopped: stopper.signal,
      onToolEvent: toolEvent => record.toolEvents.push(toolEvent),
      onDeliveryFailure: failRelayDelivery,
    })
  }

  /** The tool may have done its work already, so the turn is neither tried again nor taken back. */
  function failRelayDelivery(): void {
    if (receipt) return
    const text =
      'The tool result could not reach Nuvro. The local action may already have completed. Check the file before asking to run it again.'
    end(() => {
      endFailed(turn, record, Object.assign(new Error(text), { code: 'NUVRO2_TOOL_RESULT_DELIVERY_FAILED' }))
      request?.destroy()
    })
  }

  /** Once a turn, however often the backend says it. */
  function noteEscalation(event: StreamEvent): void {
    if (record.escalation) return
    const status = escalationStatus(event)
    const { escalation } = status
    record.escalation = escalation
    const started = chat.turnStartByRequest.get(requestId)
    if (started) started.escalation = escalation
    logTelemetry('turn_escalation', { requestId, threadId, escalation })
    reply.tell(status)
  }

  function noteReceipt(newReceipt: Fields): void {
    receipt = newReceipt
    tools.nuvro2BudgetStops.remember(turn.conversationKey, newReceipt)
    record.writeJudgedReceipt(newReceipt, classifyReceiptFailure(newReceipt))
  }
}

const cutShort = (cause?: unknown) =>
  Object.assign(
    new Error('Nuvro 2 lost the connection before its answer was complete. Retry the turn.', { cause }),
    { code: 'NUVRO2_ANSWER_CUT_SHORT' },
  )
