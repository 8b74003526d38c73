import { expect, test } from 'vitest'
import { createReplaySafeSseEventHandler } from './replayFilter'
import type { StreamEvent } from './sseFrames'

const LINE = 'The quick brown fox jumps over the lazy dog.'
const tool = { type: 'tool_result' }

test.each<[string, (string | StreamEvent)[], string]>([
  ['the same text again', [LINE, LINE], LINE],
  ['a short one again', ['ok', 'ok'], 'okok'],
  ['all of it and more', [LINE, `${LINE} More.`], `${LINE} More.`],
  ['its end again', [LINE, LINE.slice(-30)], LINE],
  ['an overlap of 24', [LINE, `${LINE.slice(-24)}!`], `${LINE}!`],
  ['an overlap of 23', [LINE, `${LINE.slice(-23)}!`], `${LINE}${LINE.slice(-23)}!`],
  ['the same text after a tool', [LINE, tool, LINE], `${LINE}|${LINE}`],
  ['the same text in another block', [LINE, { type: 'text_delta', index: 1, content: LINE }], LINE + LINE],
  ['a line again, in pieces', [`${LINE}\n`, LINE.slice(0, 20), LINE.slice(20), '\nEnd'], `${LINE}\nEnd`],
  ['a line again, as the last', [`${LINE}\n`, LINE.slice(0, 22), LINE.slice(22)], `${LINE}\n`],
  ['a line that only begins alike', [`${LINE}\n`, 'The qu', 'een\n\n'], `${LINE}\nThe queen\n\n`],
  ['such a beginning at the end of a block', [`${LINE}\n`, 'The', tool], `${LINE}\nThe|`],
  ['such a beginning at the end of the stream', [`${LINE}\n`, 'The quick'], `${LINE}\nThe quick`],
])('what is shown of %s', (_, stream, expected) => {
  let shown = ''
  const handle = createReplaySafeSseEventHandler(({ content = '|' }) => {
    shown += content
  })
  for (const event of stream)
    handle(typeof event === 'string' ? { type: 'text_delta', content: event } : event)
  handle.flush()
  expect(shown).toBe(expected)
})
