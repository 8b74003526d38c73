import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

interface Streamed {
  otherRows: number
  replyFrames: number
  keys: number[]
}

/** Measures what a fast answer costs the rest of the chat: 2,000 words a second, below 500 messages. */
export const measure: Measure = async screen => {
  const module = 'test/page/bench/streaming.tsx'
  const { otherRows, replyFrames, keys } = await callInPage<Streamed>(module, 'measureStreaming', screen)
  if (replyFrames === 0) throw new Error('The streaming reply was never drawn.')
  return [
    { name: 'Other rows drawn by streamed words', unit: '%', runs: [otherRows], aim: 0 },
    { name: 'One key while an answer streams', unit: 'ms', runs: keys, aim: 16 },
  ]
}
