import { expect, test } from 'vitest'
import type { ToolCall } from '../../../types'
import { toolActivityRow } from './toolActivityRow'
import { toolGroups } from './toolGroups'

const call = (label: string, more: Partial<ToolCall> = {}): ToolCall => ({ label, done: true, ...more })

test('calls of one kind share a card; a plan stands alone', () => {
  const computer = { action: 'click' }
  const calls = [
    call('a'),
    call('b'),
    call('c', { computer }),
    call('d', { computer }),
    call('e', { plan: 'Dig' }),
    call('f'),
  ]
  const groups = toolGroups(calls.map((toolCall, index) => ({ toolCall, index })))
  expect(groups.map(group => group.map(({ toolCall }) => toolCall.label).join(''))).toEqual([
    'ab',
    'cd',
    'e',
    'f',
  ])
})

test.each<[string, ToolCall, boolean, object]>([
  [
    'done',
    call('Reading a.ts', { id: 'x' }),
    false,
    { id: 'x', verb: 'Reading', object: 'a.ts', status: 'completed' },
  ],
  ['running', call('Reading a.ts', { done: false }), true, { id: 'tool-4', status: 'running' }],
  [
    'never heard of again',
    call('Reading a.ts', { done: false }),
    false,
    { verb: 'confirmation', object: 'Reading a.ts', status: 'failed' },
  ],
  [
    'a search of the memory',
    call('Ran nuvro memory search tomatoes'),
    false,
    { verb: 'Searched', object: 'Nuvro memory', detail: 'nuvro memory search tomatoes' },
  ],
  [
    'a command of the product',
    call('x', { cliActivity: { kind: 'nuvro', subject: 'task list' } }),
    false,
    { object: 'Nuvro task list' },
  ],
])('the row of a call that is %s', (_, toolCall, live, row) => {
  expect(toolActivityRow(toolCall, 4, live)).toMatchObject(row)
})
