import { compact } from '../shortText'
import type { LaneContext } from './lane'

const LONGEST_HELD = 2000
const QUIET_MS = 1500

export function tellThinking(onProgress: LaneContext['onProgress'], words: string): void {
  if (words.trim()) onProgress({ kind: 'thinking', text: compact(words, 280) })
}

/** Gathers an engine's working text, so that a stream of small pieces makes few records. No timer drives it. */
export function createThinkingBuffer(onProgress: LaneContext['onProgress'], now = Date.now) {
  let held = ''
  let flushedAt = Number.NEGATIVE_INFINITY

  function add(piece: string): void {
    held += piece.slice(0, LONGEST_HELD - held.length)
    if (now() - flushedAt > QUIET_MS) flush()
  }

  function flush(): void {
    tellThinking(onProgress, held)
    held = ''
    flushedAt = now()
  }

  return { add, flush }
}
