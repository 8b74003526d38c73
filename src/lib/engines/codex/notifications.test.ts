import { expect, test } from 'vitest'
import type { TarquenEvent } from '../../../types'
import { mapCodexNotification } from './notifications'
import type { CodexItem, CodexNotice } from './protocol'

const call = (tool: string, input: object) => ({
  type: 'assistant_blocks',
  blocks: [{ type: 'tool_use', tool, input, id: 'i1' }],
})
const result = (content: string, more = {}) => ({
  type: 'tool_results',
  results: [{ type: 'tool_result', tool_use_id: 'i1', content, ...more }],
})

test.each<[string, CodexItem, object | null]>([
  ['started', { type: 'commandExecution', command: 'ls' }, call('Bash', { command: 'ls' })],
  ['started', { item_type: 'shell', cmd: 'ls' }, call('Bash', { command: 'ls' })],
  ['started', { item_type: 'file_change', path: 'a' }, call('Edit', { file_path: 'a' })],
  ['started', { type: 'fileChange', changes: [{ path: 'a' }] }, call('Edit', { file_path: 'a' })],
  ['started', { type: 'mcpToolCall', tool: 'open', arguments: { url: 'x' } }, call('open', { url: 'x' })],
  ['started', { type: 'agentMessage' }, { type: 'text_start', index: 0 }],
  ['started', { type: 'reasoning' }, null],
  ['completed', { type: 'commandExecution', aggregatedOutput: 'a\n', exitCode: 0 }, result('a\n')],
  ['completed', { item_type: 'shell', output: 'no', exit_code: 2 }, result('no', { is_error: true })],
  ['completed', { type: 'fileChange', status: 'declined' }, result('', { is_error: true, declined: true })],
  ['completed', { type: 'webSearch', result: { hits: 2 } }, result('{"hits":2}')],
  ['completed', { type: 'agentMessage', text: 'told before' }, null],
])('a step that has %s: %j', (event, item, expected) => {
  const notice = { threadId: 'c1', item: { id: 'i1', ...item } }
  expect(mapCodexNotification(`item/${event}`, notice)).toEqual(expected)
})

test.each<[string, CodexNotice, TarquenEvent | null]>([
  ['item/agentReasoning/delta', { delta: 'Hm' }, { type: 'thinking_delta', content: 'Hm', index: 0 }],
  ['item/agentMessage/delta', { delta: '' }, null],
  ['thread/tokenUsage/updated', {}, null],
  [
    'error',
    { error: { message: 'Reconnecting... waiting for network' } },
    { status: expect.stringContaining('Check your connection') },
  ],
  ['constructor', {}, null],
  [
    'thread/goal/updated',
    { threadId: 'c1', goal: { objective: 'Ship it', tokensUsed: '7', createdAt: null, updatedAt: 'soon' } },
    {
      type: 'codex_goal',
      action: 'updated',
      threadId: 'c1',
      turnId: null,
      goal: {
        threadId: 'c1',
        objective: 'Ship it',
        status: 'active',
        provider: 'codex',
        tokenBudget: null,
        tokensUsed: 7,
        createdAt: 0,
      },
    },
  ],
])('%s', (method, notice, event) => {
  expect(mapCodexNotification(method, notice)).toEqual(event)
})
