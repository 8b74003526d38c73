import { jsonOf } from '../base/json/json'

/** One event of a stream. A payload that is no JSON arrives as `{ chunk }`. */
export type StreamEvent = { type?: unknown; status?: unknown; [field: string]: unknown }

const FRAME_END = '\n\n'

/**
 * Cuts a stream of bytes into frames. It works on bytes, so a character that arrives in two halves stays whole; only
 * a pair of line feeds ends a frame.
 */
export function createSseFrameAccumulator(onFrame: (frame: string) => void): (chunk: Uint8Array) => void {
  let rest: Buffer = Buffer.alloc(0)
  return chunk => {
    // The pair may lie across the border: its first half is then the last byte of the rest.
    const searchFrom = Math.max(0, rest.length - 1)
    rest = Buffer.concat([rest, chunk])
    for (let end = rest.indexOf(FRAME_END, searchFrom); end >= 0; end = rest.indexOf(FRAME_END)) {
      const frame = rest.toString('utf8', 0, end)
      rest = rest.subarray(end + FRAME_END.length)
      onFrame(frame)
    }
  }
}

export const parseSsePayload = (payload: string): StreamEvent | null => {
  const value = jsonOf(payload)
  return value === undefined ? { chunk: payload } : (value as StreamEvent | null)
}

/** The event of a frame's first data line; null for a frame that says nothing, such as a keep-alive. */
export function eventOfFrame(frame: string): StreamEvent | null {
  const line = frame.split('\n').find(line => line.startsWith('data:'))
  const payload = line?.slice('data:'.length).trim()
  return payload ? parseSsePayload(payload) : null
}
