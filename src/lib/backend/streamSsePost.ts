import type { IncomingMessage } from 'node:http'
import { isRecord, jsonOf } from '../base/json/json'
import { BackendError, normalizeApiError } from './backendError'
import { backendUrl } from './backendUrl'
import { type ConnectionPools, openRequest, stopRequest } from './connectionPools'
import { collectResponseText } from './responseText'
import { createSseFrameAccumulator, eventOfFrame, type StreamEvent } from './sseFrames'
import { isRetryableSseTransportError } from './transportError'

/** What a caller holds of a running stream, to end it. */
export interface StreamRequest {
  destroy: (reason?: Error) => unknown
}

export interface StreamOptions {
  body?: unknown
  token?: string
  /** How long the connection may stay silent; a stream lasts as long as something arrives. */
  timeoutMs?: number
  /** Takes each event as it arrives; false stops the stream. */
  onEvent?: (event: StreamEvent) => unknown
  /** Called once, before anything is sent. */
  onRequest?: (request: StreamRequest) => void
}

export interface StreamResult {
  /** Of the last event of type "receipt". */
  receipt: unknown
}

export interface StreamRetryOptions extends StreamOptions {
  retries?: number
  onRetry?: (retry: { attempt: number; retries: number; error: unknown; pathname: string }) => void
}

export type StreamSsePost = (
  baseUrl: string,
  pathname: string,
  options?: StreamOptions,
) => Promise<StreamResult>

const LONGEST_REFUSAL_BYTES = 8192

/**
 * Posts a JSON body and reads the answer as server-sent events. A stream that just ends has succeeded as well:
 * whether the turn was finished, its caller sees from the events.
 */
export function createStreamSsePost(pools: ConnectionPools): StreamSsePost {
  return async (baseUrl, pathname, options = {}) => {
    const { body, token, timeoutMs = 120_000, onEvent, onRequest } = options
    const url = backendUrl(baseUrl, pathname)
    const payload = JSON.stringify(body ?? {})
    const request = openRequest(pools, {
      url,
      pathname,
      method: 'POST',
      timeoutMs,
      headers: {
        Accept: 'text/event-stream',
        'Content-Type': 'application/json',
        'Content-Length': Buffer.byteLength(payload),
        ...(token && { Authorization: `Bearer ${token}` }),
      },
    })
    return new Promise((resolve, reject) => {
      let over = false
      const deliver = (event: StreamEvent) => {
        if (!over && onEvent?.(event) === false) throw consumerClosed()
      }
      request.on('error', error => {
        over = true
        reject(error)
      })
      request.on('response', response => {
        const refused = (response.statusCode ?? 0) >= 400
        const answer = refused ? failWithRefusal(response) : readEvents(pathname, response, deliver)
        answer.then(resolve, reject)
      })
      onRequest?.({
        // Ended by its caller the stream must not look like a lost connection, which would be tried again.
        destroy(reason = consumerClosed()) {
          over = true
          stopRequest(request, reason)
        },
      })
      request.end(payload)
    })
  }
}

/** Sends the same request again after a lost connection, as long as the consumer has seen nothing of the answer. */
export function createStreamSsePostWithRetry(streamSsePost: StreamSsePost) {
  return async (
    baseUrl: string,
    pathname: string,
    { retries = 0, onRetry, onEvent, ...options }: StreamRetryOptions = {},
  ): Promise<StreamResult> => {
    for (let attempt = 1; ; attempt++) {
      let delivered = false
      try {
        return await streamSsePost(baseUrl, pathname, {
          ...options,
          onEvent(event) {
            delivered = true
            return onEvent?.(event)
          },
        })
      } catch (error) {
        if (attempt > retries || delivered || !isRetryableSseTransportError(error)) throw error
        onRetry?.({ attempt, retries, error, pathname })
      }
    }
  }
}

/** A refusal that arrives as an event, after the stream has begun. */
export function nuvro2StreamEventError({ error, api_error_status }: StreamEvent): BackendError {
  const raw = typeof error === 'string' ? error : error ? JSON.stringify(error) : ''
  const parsed = typeof error === 'string' ? jsonOf(error) : error
  const detail = isRecord(parsed) ? parsed : undefined
  const message = detail?.user_message || detail?.message || raw || 'Nuvro 2 backend stream error'
  const status = Number(api_error_status)
  return new BackendError(String(message), status > 0 ? status : undefined, detail)
}

async function readEvents(
  pathname: string,
  response: IncomingMessage,
  deliver: (event: StreamEvent) => void,
): Promise<StreamResult> {
  let receipt: unknown = null
  let complete = false
  const takeChunk = createSseFrameAccumulator(frame => {
    const event = complete ? null : eventOfFrame(frame)
    if (!event) return
    if (event.type === 'error') throw nuvro2StreamEventError(event)
    if (event.type === 'receipt') receipt = event.receipt ?? null
    deliver(event)
    complete = event.status === 'complete'
  })
  for await (const chunk of unbroken(pathname, response)) {
    takeChunk(chunk)
    // Leaving the loop closes the connection, which the server may want to keep open.
    if (complete) break
  }
  return { receipt }
}

/** The answer's bytes. A connection that breaks under them fails by the route's name. */
export async function* unbroken(pathname: string, response: IncomingMessage): AsyncGenerator<Uint8Array> {
  try {
    yield* response
  } catch (cause) {
    throw Object.assign(new Error(`${pathname} response aborted`, { cause }), { code: 'ECONNABORTED' })
  }
}

async function failWithRefusal(response: IncomingMessage): Promise<never> {
  throw normalizeApiError(
    response.statusCode ?? 0,
    await collectResponseText(response, LONGEST_REFUSAL_BYTES),
  )
}

const consumerClosed = () =>
  Object.assign(new Error('SSE event consumer closed'), { code: 'SSE_CONSUMER_CLOSED' })
