import { expect, test } from 'vitest'
import type { Message } from '../../../types'
import { addToolCall } from '../../chat/model/assembly/toolParts'
import { screenshots } from '../../chat/tools/computer/screenshots'
import { describeTool, recordComputerResult } from './stepHooks'

function replyWith(input: Record<string, unknown>, id = 'reply'): Message {
  const step = describeTool({ type: 'tool_use', id: 'call', tool: 'local_computer_op', input })!
  return addToolCall({ id, role: 'assistant', text: '' } as Message, { ...step, id: 'call', done: false }, '')
}

test.each([
  [{}, '', 'Took a screenshot', { ok: true }],
  [{ action: 'CLICK' }, { ok: true, frontmost_app: 'Notes' }, 'Clicked in Notes', { ok: true }],
  [
    { action: 'key', keys: 'cmd+shift+t' },
    '{"ok":true,"screenshot":{"da',
    'Pressed Command-Shift-T',
    { ok: true },
  ],
  [
    { action: 'wait', seconds: 2.6 },
    'It timed out',
    'Waited 3 seconds',
    { ok: false, error: 'It timed out' },
  ],
  [{ action: 'type', text: 'a\nb' }, '{"ok":false}', 'Typed “a b”', { ok: false }],
  [
    { action: 'drag' },
    '{"refused":"blocked_app","frontmost_app":"Terminal","x',
    "Nuvro doesn't use Terminal",
    { ok: false },
  ],
  [{ action: 'scroll' }, { refused: 'new_rule' }, 'Nuvro held back on this step', { ok: false }],
])('%j answered with %j reads "%s"', (input, content, label, computer) =>
  expect(recordComputerResult(replyWith(input), 'call', content).parts).toMatchObject([
    { tool: { label, done: true, computer } },
  ]),
)

test('a result finds only its own step, and its screenshot stays out of the saved reply', () => {
  const reply = replyWith({})
  expect(recordComputerResult(reply, 'another tool', '{}')).toBe(reply)

  const blocks = (data: string) => [
    { type: 'image', source: { data, media_type: 'image/jpeg' } },
    { text: '{"ok":true}' },
  ]
  const first = recordComputerResult(reply, 'local_computer_op', blocks('QUJD\nREVG'))
  recordComputerResult(replyWith({}, 'later reply'), 'call', blocks('WFla'))
  expect(screenshots.get(first.toolCalls![0]!.computer!.shotId!)).toBe('data:image/jpeg;base64,QUJDREVG')
  expect(JSON.stringify(first)).not.toContain('QUJD')
})
