/** A stream that reconnects may send again what was already shown, whole or in part. The person reads it once. */
import { numberOf, textOf } from '../base/json/fields'
import type { StreamEvent } from './sseFrames'
import { SSE_TEXT_REPLAY_MIN_CHARS as SHORTEST_REPLAY } from './streamSsePost'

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
const ENDS_TEXT: readonly unknown[] = ['block_stop', 'result']

export interface ReplaySafeHandler {
  /** Answers what the consumer answers; true for text that was all replay. */
  (event: StreamEvent): unknown
  /** For the stream's end: passes on text that was held back as a possible repeat. */
  flush(): void
}

export function createReplaySafeSseEventHandler(consume: (event: StreamEvent) => unknown): ReplaySafeHandler {
  let block = textBlock(null)

  function flush(): void {
    const content = block.lines.release()
    if (content) consume({ type: 'text_delta', content, index: block.index ?? 0 })
  }

  function beginBlock(index: number | null): void {
    flush()
    block = textBlock(index)
  }

  function handle(event: StreamEvent): unknown {
    if (event.type === 'text_delta') {
      const index = numberOf(event.index) ?? 0
      if (index !== block.index) beginBlock(index)
      const content = block.lines.pass(block.novelPart(textOf(event.content)))
      return content ? consume({ ...event, content }) : true
    }
    if (BEGINS_BLOCK.includes(event.type))
      beginBlock(event.type === 'text_start' ? numberOf(event.index) : null)
    else if (ENDS_TEXT.includes(event.type)) flush()
    return consume(event)
  }

  return Object.assign(handle, { flush })
}

/** How much of the piece's start repeats the end of what was shown; 0 when that is too little to be a replay. */
export function sseTextReplayOverlap(shown: string, piece: string): number {
  for (let size = Math.min(shown.length, piece.length, LONGEST_OVERLAP); size >= SHORTEST_REPLAY; size--) {
    if (shown.endsWith(piece.slice(0, size))) return size
  }
  return 0
}

function textBlock(index: number | null) {
  let shown = ''

  function repeatedLength(piece: string): number {
    if (piece.length < SHORTEST_REPLAY) return 0
    if (shown.length >= SHORTEST_REPLAY && piece.startsWith(shown)) return shown.length
    return shown.endsWith(piece) ? piece.length : sseTextReplayOverlap(shown, piece)
  }

  return {
    index,
    lines: repeatedLineFilter(),
    novelPart(piece: string): string {
      const novel = piece.slice(repeatedLength(piece))
      shown += novel
      return novel
    },
  }
}

/** Holds a line back for as long as it may turn out to be the long line before it once more. */
function repeatedLineFilter() {
  let lastLine = ''
  let line = ''
  let isHolding = false

  const isRepeat = () => isHolding && line.trimEnd() === lastLine.trimEnd()

  function release(): string {
    const held = isHolding && !isRepeat() ? line : ''
    isHolding = false
    return held
  }

  function endLine(): string {
    const passed = isRepeat() ? '' : `${release()}\n`
    if (passed && line.trim()) lastLine = line
    line = ''
    isHolding = lastLine.trimEnd().length >= SHORTEST_REPLAY
    return passed
  }

  function take(character: string): string {
    if (character === '\n') return endLine()
    line += character
    if (!isHolding) return character
    isHolding = lastLine.startsWith(line)
    return isHolding ? '' : line
  }

  return { release, pass: (text: string): string => Array.from(text, take).join('') }
}
