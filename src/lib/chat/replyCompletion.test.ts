import { expect, test } from 'vitest'
import type { TarquenEvent } from '../../types'
import { createReplyCompletion, EMPTY_REPLY_MESSAGE } from './replyCompletion'

const delta = (content: string): TarquenEvent => ({ type: 'text_delta', content, index: 0 })
const receipt = (final: string): TarquenEvent => ({ type: 'receipt', receipt: { schema: 's', final } })
const empty = { text: EMPTY_REPLY_MESSAGE, replacement: true, ok: false, error: 'empty_reply' }
const shown = (text: string, replacement = false) => ({ text, replacement, ok: true })

test.each<[string, TarquenEvent[], object]>([
  ['streamed words', [delta('Hel'), delta('lo'), { chunk: '!' }], shown('Hello!')],
  ['blanks only', [delta(' \n')], empty],
  ['words that were taken back', [delta('Draft'), { type: 'text_reset' }], empty],
  [
    'a closing result, then a blank one',
    [{ type: 'result', result: 'Done' }, { type: 'result' }],
    shown('Done'),
  ],
  ['a receipt that knows better', [delta('Draft'), receipt('Final')], shown('Final', true)],
  ['a tool call alone', [{ type: 'tool_call', id: 'a' }], empty],
  [
    'output of a call that is named by its other id',
    [
      { type: 'tool_call', id: 'a', tool_call_id: 'b' },
      { type: 'tool_result', tool_call_id: 'b', content: '3 files' },
    ],
    shown(''),
  ],
  [
    'output of a call that nobody saw',
    [{ type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: 'x', content: '3 files' }] }],
    empty,
  ],
  ['what no engine should send', [null, 'x', { type: 'tool_results' }] as unknown as TarquenEvent[], empty],
])('whether the person got an answer: %s', (_, events, reply) => {
  const completion = createReplyCompletion()
  events.forEach(completion.observe)
  expect(completion.finish()).toEqual(reply)
})
