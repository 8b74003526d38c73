/**
 * The backend may lose its own connection in the middle of an answer and then send all of it again, or its end, with what
 * follows. The person reads it once. Anything shorter that comes twice is meant: equal lines of code, equal rows of a table.
 */
import { numberOf, textOf } from '../base/json/fields'
import type { StreamEvent } from './sseFrames'

const SHORTEST_REPLAY = 200
const LONGEST_OVERLAP = 4096

/** Text after one of these is never compared with text before it. */
const BEGINS_BLOCK: readonly unknown[] = [
  'system_init',
  'text_start',
  'text_reset',
  'assistant_blocks',
  'tool_call',
  'tool_results',
  'tool_result',
]

/** The handler answers what `consume` answers, and true for text that was all replay. */
export function createReplaySafeSseEventHandler(consume: (event: StreamEvent) => unknown) {
  let block: unknown
  let shown = ''

  function beginBlock(index: unknown): void {
    block = index
    shown = ''
  }

  return (event: StreamEvent): unknown => {
    if (event.type !== 'text_delta') {
      if (BEGINS_BLOCK.includes(event.type)) beginBlock(event.index)
      return consume(event)
    }
    const index = numberOf(event.index) ?? 0
    if (index !== block) beginBlock(index)
    const piece = textOf(event.content)
    const content = piece.slice(replayedLength(shown, piece))
    shown += content
    return content ? consume({ ...event, content }) : true
  }
}

function replayedLength(shown: string, piece: string): number {
  if (shown.length >= SHORTEST_REPLAY && piece.startsWith(shown)) return shown.length
  let length = Math.min(shown.length, piece.length, LONGEST_OVERLAP)
  while (length >= SHORTEST_REPLAY && !shown.endsWith(piece.slice(0, length))) length--
  return length >= SHORTEST_REPLAY ? length : 0
}
