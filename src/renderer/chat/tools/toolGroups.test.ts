import { expect, test } from 'vitest'
import type { ToolCall } from '../../../types'
import { toolActivityRow } from './toolActivityRow'
import { toolGroupHeading } from './toolGroupHeading'
import { toolGroups } from './toolGroups'

const call = (label: string, more: Partial<ToolCall> = {}): ToolCall => ({ label, done: true, ...more })
const declined = call('Running git push', { failed: true, declined: true })
const failed = call('Running rm -rf build', { failed: true })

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
    { verb: 'No confirmation:', object: 'Reading a.ts', status: 'failed' },
  ],
  ['failed', call('Reading a.ts', { failed: true }), true, { verb: 'Failed:', object: 'Reading a.ts' }],
  ['declined', declined, true, { verb: 'Declined:', object: 'git push', status: 'failed' }],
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

test.each<[ToolCall[], string]>([
  [[call('Running make')], 'Did 1 thing'],
  [[failed], '1 thing failed'],
  [[failed, call('Running make')], '1 of 2 things failed'],
  [[declined], 'Declined 1 thing'],
  [[call('Reading a.ts'), declined], 'Read 1 file · Declined 1 thing'],
  [[declined, failed], '1 thing failed · Declined 1 thing'],
  [[call('Reading a.ts', { done: false })], 'Stopped · result unconfirmed'],
])('the heading of %j is "%s"', (calls, heading) => {
  expect(toolGroupHeading(calls, false)).toBe(heading)
})
