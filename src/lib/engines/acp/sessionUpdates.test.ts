import { expect, test } from 'vitest'
import { createUpdateState, isBackgroundToolUpdate, normalizeAcpSessionUpdate } from './sessionUpdates'

const NOTICE = 'Model metadata for gpt-9 not found. Defaulting to fallback metadata.'
const chunk = (content: unknown) => ({ sessionUpdate: 'agent_message_chunk', content })
const call = (fields: object) => ({ sessionUpdate: 'tool_call', ...fields })
const news = (fields: object) => ({ sessionUpdate: 'tool_call_update', toolCallId: 'a', ...fields })

test.each([
  ['parts without text', [chunk([{ text: 'a' }, { type: 'image' }, 'b'])], [{ content: 'ab' }]],
  ["Codex's notice", [chunk(NOTICE), chunk(`Hello\n${NOTICE}\n`)], [null, { content: 'Hello' }]],
  [
    'a usage limit',
    [{ ...chunk('x'), _meta: { '_claude/rateLimit': { status: 'rejected' } } }],
    [{ status: expect.stringMatching(/limit/) }],
  ],
  [
    'several messages without a card between them',
    [
      { ...chunk('Hel'), messageId: 1 },
      { ...chunk('lo.'), messageId: 1 },
      { sessionUpdate: 'plan', entries: [] },
      { ...chunk('Now'), messageId: 2 },
      { ...chunk('Next'), messageId: 3 },
      call({}),
      { ...chunk('Done.'), messageId: 4 },
    ],
    [
      { content: 'Hel' },
      { content: 'lo.' },
      null,
      { content: '\n\nNow' },
      { content: '\n\nNext' },
      {},
      { content: 'Done.' },
    ],
  ],
  [
    'calls without ids',
    [call({}), call({ kind: 'edit', _meta: { claudeCode: { toolName: 'Write' } } })],
    [{ blocks: [{ id: 'x_1', tool: 'Tool' }] }, { blocks: [{ id: 'x_2', tool: 'Write' }] }],
  ],
  [
    'progress',
    [call({ id: 'a', status: 'pending' }), news({ content: 'half' }), news({ status: 'failed' })],
    [{}, null, { results: [{ content: 'tool completed without output', is_error: true }] }],
  ],
  [
    'an input that comes later',
    [
      call({ id: 'a', status: 'pending', rawInput: {}, kind: 'execute' }),
      news({ rawInput: { command: 'ls' }, content: [] }),
      news({ rawInput: { command: 'ls' }, content: 'a.md' }),
      news({ status: 'completed' }),
      news({ rawInput: { command: 'ls' } }),
    ],
    [
      {},
      { blocks: [{ id: 'a', tool: 'execute', input: { command: 'ls' }, isUpdate: true }] },
      null,
      {},
      null,
    ],
  ],
  [
    'output without a status',
    [news({}), news({ rawOutput: { code: 0 }, content: 'done' })],
    [null, { results: [{ content: 'done' }] }],
  ],
])('%s', (_, updates, events) => {
  const state = createUpdateState('x')
  expect(updates.map(update => normalizeAcpSessionUpdate(update, state))).toMatchObject(events)
})

test.each([
  [call({ rawInput: { run_in_background: true } }), true],
  [call({ _meta: { claudeCode: { toolName: 'Monitor' } } }), true],
  [news({ _meta: { claudeCode: { toolResponse: { backgroundTaskId: 'b1' } } } }), true],
  [news({ _meta: { claudeCode: { toolResponse: { background_task_id: '' } } } }), false],
])('background work: %j', (update, is) => expect(isBackgroundToolUpdate(update)).toBe(is))
