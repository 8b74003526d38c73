import { expect, test } from 'vitest'
import { createReplaySafeSseEventHandler } from './replayFilter'
import type { StreamEvent } from './sseFrames'

const ROW = '  <td class="price">0.00</td>\n'
const ANSWER = 'The quick brown fox jumps over the lazy dog. '.repeat(5)
const tool = { type: 'tool_result' }

test.each<[string, (string | StreamEvent)[], string]>([
  ['equal lines', ['<tr>\n', ROW, ROW, `${ROW}${ROW}`, '</tr>'], `<tr>\n${ROW.repeat(4)}</tr>`],
  ['equal lines from the start', [ROW, ROW, ROW], ROW.repeat(3)],
  ['the whole answer again', ['First. ', ANSWER, `First. ${ANSWER}`], `First. ${ANSWER}`],
  ['the whole answer and more', [ANSWER, `${ANSWER}More.`], `${ANSWER}More.`],
  ['the end of the answer and more', ['First. ', ANSWER, `${ANSWER}More.`], `First. ${ANSWER}More.`],
  ['the same text after a tool', [ANSWER, tool, ANSWER], `${ANSWER}|${ANSWER}`],
  [
    'the same text in another block',
    [ANSWER, { type: 'text_delta', index: 1, content: ANSWER }],
    ANSWER + ANSWER,
  ],
])('what is shown of %s', (_, stream, expected) => {
  let shown = ''
  const handle = createReplaySafeSseEventHandler(({ content = '|' }) => {
    shown += content
  })
  for (const event of stream)
    handle(typeof event === 'string' ? { type: 'text_delta', content: event } : event)
  expect(shown).toBe(expected)
})
