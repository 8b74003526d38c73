import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChatHelperUpdate } from '../../../types'
import { createFleetObserver } from './fleetObserver'
import { helperResult, helperUpdates } from './helpers'
import type { CodexItem, CodexThread } from './protocol'

const activity = (fields: CodexItem): CodexItem => ({ type: 'subAgentActivity', ...fields })
const toolCall = (tool: string, fields: CodexItem): CodexItem => ({
  type: 'collabAgentToolCall',
  tool,
  senderThreadId: 'lead',
  receiverThreadIds: ['ada'],
  ...fields,
})

test.each<[string, CodexItem, Partial<ChatHelperUpdate>[]]>([
  [
    'a helper that began',
    activity({ kind: 'started', agentThreadId: 'ada', agentPath: '/root/fix_the-tests' }),
    [{ id: 'ada', status: 'working', task: 'fix the tests' }],
  ],
  ['the lead itself', activity({ kind: 'started', agentThreadId: 'x', agentPath: '/root' }), []],
  [
    'a launch',
    toolCall('spawnAgent', { prompt: 'Look around' }),
    [{ status: 'starting', task: 'Look around' }],
  ],
  ['a launch that failed', toolCall('spawnAgent', { status: 'failed' }), []],
  ['a secret task', toolCall('spawnAgent', { prompt: `gAAAA${'x'.repeat(40)}` }), [{ task: '' }]],
  [
    'an answer',
    toolCall('wait', { agentsStates: { ada: { status: 'completed', message: ' Done. ' } } }),
    [{ status: 'finished', response: 'Done.' }],
  ],
  [
    'a follow-up',
    toolCall('followupTask', { agentsStates: { ada: { status: 'running' } } }),
    [{ status: 'working', restarted: true }],
  ],
  ["another agent's call", toolCall('spawnAgent', { senderThreadId: 'ada', receiverThreadIds: ['bo'] }), []],
])('what a step tells of helpers: %s', (_, item, updates) => {
  expect(helperUpdates(item, 'lead')).toEqual(updates.map(update => expect.objectContaining(update)))
})

test('the last word of a helper comes with the engines that it asked and whom it wrote to', () => {
  const thread: CodexThread = {
    id: 'ada',
    source: { subAgent: { thread_spawn: { parent_thread_id: 'lead' } } },
    turns: [
      {
        status: 'completed',
        items: [
          toolCall('sendMessage', {
            senderThreadId: 'ada',
            status: 'completed',
            receiverThreadIds: ['lead', 'bo', 'stranger'],
          }),
        ],
      },
      {
        status: 'completed',
        items: [
          {
            type: 'commandExecution',
            status: 'completed',
            exitCode: 0,
            command: 'claude -p hi --model opus',
          },
          { type: 'agentMessage', phase: 'commentary', text: 'Looking.' },
          { type: 'agentMessage', phase: 'final_answer', text: 'a'.repeat(7000) },
        ],
      },
    ],
  }
  const members = new Set(['ada', 'bo'])
  expect(helperResult(thread, 'lead', 'ada', members)).toEqual({
    id: 'ada',
    status: 'finished',
    at: expect.any(Number),
    enginesUsed: ['Claude · opus'],
    response: `${'a'.repeat(6000)}\n[Response shortened]`,
    finalResponse: true,
    contacts: [null, 'bo'],
  })
  expect(helperResult(thread, 'somebody else', 'ada', members)).toBeNull()
})

test('helpers are looked at now and then only while several are at work', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const published: ChatHelperUpdate[] = []
  const readRecent = vi.fn(async () => [activity({ kind: 'interacted', agentThreadId: 'lead' })])
  const fleet = createFleetObserver({
    parentId: 'lead',
    readRecent,
    publish: update => published.push(update),
    isCurrent: () => true,
  })
  const step = (kind: string, id: string) => {
    const item = activity({ kind, agentThreadId: id, agentPath: `/root/${id}` })
    fleet.update(item, helperUpdates(item, 'lead'))
  }
  step('started', 'ada')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(readRecent).not.toHaveBeenCalled()
  step('started', 'bo')
  await vi.advanceTimersByTimeAsync(6000)
  expect(readRecent).toHaveBeenCalledTimes(4)
  expect(
    published.map(({ id, contacts }) => [id, contacts]),
    'each contact once',
  ).toEqual([
    ['ada', [null]],
    ['bo', [null]],
  ])
  step('completed', 'ada')
  step('completed', 'bo')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(readRecent).toHaveBeenCalledTimes(4)
})
