import { sum } from '../../../src/lib/base/statistics'
import { parseVoiceDesktopAction } from '../../../src/lib/voice/intent/parseVoiceDesktopAction'
import type { Measure } from '../measurement'

/** A sentence for the chat is the slow case: every parser tries it. */
const talk = 'can you look at why the build of the pricing page has become so slow since last week'

/** Each of these begins many phrases, again and again, and completes none. */
const hostile = [
  'set the ',
  'set a field to put b in the ',
  'copy put select go to the read is what find search add insert choose replace ',
  'focused field link page window finder dropdown called with to in the ',
  'remind me in a minute and at one ',
  'turn the volume to twenty ',
  'type ?!.',
  '.',
  'a',
  '1 ',
].map(piece => `${piece.repeat(10_000).slice(0, 9_999)}x`)

export const measure: Measure = async () => {
  const slowest = hostile.map(timesOf).sort((a, b) => sum(b) - sum(a))[0]!
  return [
    { name: 'Parsing a spoken sentence', unit: 'ms', runs: timesOf(talk), aim: 2 },
    { name: 'Parsing 10,000 hostile characters', unit: 'ms', runs: slowest, aim: 20 },
  ]
}

function timesOf(sentence: string): number[] {
  return Array.from({ length: 15 }, () => {
    const start = performance.now()
    parseVoiceDesktopAction(sentence)
    return performance.now() - start
  })
}
