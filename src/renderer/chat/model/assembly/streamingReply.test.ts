import { expect, test } from 'vitest'
import type { TarquenEvent } from '../../../../types'
import { createStreamingReply } from './streamingReply'

function replyTo(...events: TarquenEvent[]) {
  const reply = createStreamingReply({
    message: { id: 'r', role: 'assistant', createdAt: 0, pending: true, statusLabel: 'Thinking' },
    tools: { describeTool: ({ tool }) => ({ label: tool }), recordComputerResult: message => message },
    caller: 'claude',
    now: () => 1000,
  })
  for (const event of events) reply.apply(event)
  return reply
}

const text = (content: string): TarquenEvent => ({ type: 'text_delta', content, index: 0 })

test('a working turn shows what it does, a finished one what it did', () => {
  const reply = replyTo(
    { type: 'system_init', session_id: 's' },
    { type: 'cloud_computer', state: 'waking', elapsedMs: 400 },
    { type: 'thinking_delta', content: 'Hm', index: 0 },
    { type: 'assistant_blocks', blocks: [{ type: 'tool_use', tool: 'Read', input: {}, id: 't1' }] },
    {
      type: 'tool_results',
      results: [{ type: 'tool_result', tool_use_id: 't1', content: 'no', is_error: true }],
    },
    { type: 'tool_call', tool_call_id: 't2', name: 'Grep' },
    { type: 'progress_text', content: 'Looking further' },
  )
  expect(reply.sessionId).toBe('s')
  expect(reply.message).toMatchObject({
    thinking: 'Hm',
    cloudWake: { startedAt: 600 },
    statusLabel: 'Looking further',
    toolCalls: [
      { label: 'Read', done: true, failed: true },
      { label: 'Grep', done: false },
    ],
  })
  reply.apply({ chunk: 'Found it.\nOPTIONS: [Go on]' })
  const finished = reply.finish()
  expect(finished).toMatchObject({ text: 'Found it.', pending: false, turnOutcome: 'done' })
  expect(finished.serverOptions).toMatchObject([{ label: 'Go on' }])
  expect(finished.statusLabel ?? finished.cloudWake).toBeUndefined()
})

test('what an engine tells later about a call goes to the card that is there', () => {
  const call = { type: 'tool_use', tool: 'Bash', input: {}, id: 't1' } as const
  const { message } = replyTo(
    { type: 'assistant_blocks', blocks: [call] },
    { type: 'assistant_blocks', blocks: [{ ...call, tool: 'Bash ls', isUpdate: true }] },
  )
  expect(message.toolCalls).toEqual([{ label: 'Bash ls', id: 't1', done: false }])
})

test.each<[string, TarquenEvent[], string | undefined, string, string]>([
  ['a reset', [text('Old'), { type: 'text_reset' }, text('New')], undefined, 'New', 'done'],
  [
    'a stop',
    [text('Half'), { type: 'result', result: '[stopped by user]' }],
    undefined,
    'Half\n\n[stopped by user]',
    'stopped',
  ],
  [
    "the engine's own error",
    [{ type: 'result', result: 'API Error: 529', is_error: true }],
    undefined,
    'API Error: 529',
    'failed',
  ],
  [
    'a better sentence for it',
    [{ type: 'result', result: 'API Error: 529', is_error: true }],
    'Try again.',
    'Try again.',
    'failed',
  ],
  ['events of tomorrow', [text('Yes'), { type: 'hologram' } as never], undefined, 'Yes', 'done'],
])('a reply ends well after %s', (_, events, failure, said, turnOutcome) => {
  expect(replyTo(...events).finish(failure)).toMatchObject({ text: said, turnOutcome })
})
