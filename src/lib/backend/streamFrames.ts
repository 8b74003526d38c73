/** Event streams of cloud agents and cloud computers. Unlike a turn of the cloud engine, they are never sent again. */
import type { IncomingMessage } from 'node:http'
import { textOf } from '../base/json/fields'
import { BackendError } from './backendError'
import { backendUrl } from './backendUrl'
import { type ConnectionPools, openRequest, stopRequest } from './connectionPools'
import { collectResponseText } from './responseText'
import { createSseFrameAccumulator, parseSsePayload, type StreamEvent } from './sseFrames'
import { unbroken } from './streamSsePost'

/** A running stream, in the form in which a turn's request is tracked. */
export interface OpenStream {
  destroy(): void
  readonly closed: boolean
}

interface StreamOptions {
  token?: string
  /** How long the connection may stay silent. */
  timeoutMs?: number
  /** Called once, before anything is sent. */
  onRequest?: (request: OpenStream) => void
}

export interface FrameOptions extends StreamOptions {
  /** With a body the request is a POST. */
  body?: object
  /** What it throws ends the stream. */
  onFrame: (frame: string) => void
}

export type StreamFrames = (baseUrl: string, pathname: string, options: FrameOptions) => Promise<void>

const REFUSAL_BYTES_READ = 8192
const REFUSAL_CHARS_SHOWN = 500

/** Settles however the stream ends. One that is cut, by either side, has failed. */
export function createStreamFrames(pools: ConnectionPools): StreamFrames {
  return async (baseUrl, pathname, { body, token, timeoutMs = 600_000, onRequest, onFrame }) => {
    const payload = body && JSON.stringify(body)
    const request = openRequest(pools, {
      url: backendUrl(baseUrl, pathname),
      pathname,
      method: payload ? 'POST' : 'GET',
      timeoutMs,
      headers: {
        Accept: 'text/event-stream',
        ...(payload && { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(payload) }),
        ...(token && { Authorization: `Bearer ${token}` }),
      },
    })
    let closed = false

    async function read(response: IncomingMessage): Promise<void> {
      const status = response.statusCode ?? 0
      if (status >= 400) {
        const refusal = await collectResponseText(response, REFUSAL_BYTES_READ)
        throw new BackendError(`HTTP ${status}: ${refusal.slice(0, REFUSAL_CHARS_SHOWN)}`, status, refusal)
      }
      const takeChunk = createSseFrameAccumulator(frame => closed || onFrame(frame))
      for await (const chunk of unbroken(pathname, response)) takeChunk(chunk)
    }

    try {
      await new Promise<void>((resolve, reject) => {
        request.on('error', reject)
        request.on('response', response => read(response).then(resolve, reject))
        onRequest?.({
          destroy() {
            closed = true
            const reason = new Error(`${pathname} was closed`)
            reject(reason)
            stopRequest(request, reason)
          },
          get closed() {
            return closed
          },
        })
        request.end(payload)
      })
    } finally {
      closed = true
    }
  }
}

/** Follows an execution on a business's cloud computer. */
export function createStreamSseGet(streamFrames: StreamFrames) {
  return (
    baseUrl: string,
    pathname: string,
    { onEvent, ...options }: StreamOptions & { onEvent?: (event: StreamEvent) => void } = {},
  ): Promise<void> =>
    streamFrames(baseUrl, pathname, {
      ...options,
      onFrame(frame) {
        const payload = joinedData(frame)
        const event = payload && payload !== '[DONE]' ? parseSsePayload(payload) : null
        if (event?.type === 'error') throw new Error(textOf(event.error) || 'Business chat stream error')
        if (event) onEvent?.(event)
      },
    })
}

const joinedData = (frame: string): string =>
  frame
    .split('\n')
    .filter(line => line.startsWith('data:'))
    .map(line => line.slice('data:'.length).trim())
    .join('\n')
    .trim()
