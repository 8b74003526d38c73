import { expect, test } from 'vitest'
import { differingLabels } from './differingLabels'
import { type EmptyStartAction, emptyStartState, firstState } from './emptyStartState'
import { outcomeOf } from './outcomeOf'
import { listedCalls, shortObject } from './toolReceiptCalls'

test.each([
  [
    'two successful starts',
    ['start', 'success', 'again', { edit: 'b' }, 'start', 'success'],
    { step: 'started', request: 'b', count: 2 },
  ],
  [
    'a start that fails keeps the text',
    ['start', 'failure'],
    { step: 'ready', draft: ' a ', count: 0, hasFailed: true },
  ],
  ['nothing to start', [{ edit: '  ' }, 'start'], { step: 'ready', draft: '  ' }],
] satisfies [string, EmptyStartAction[], object][])('an empty board: %s', (_, actions, state) => {
  const typed: EmptyStartAction[] = [{ edit: ' a ' }, ...actions]
  expect(typed.reduce(emptyStartState, firstState)).toMatchObject(state)
})

test.each([
  ['no answer', () => undefined, 'none'],
  ['a promise of nothing', async () => {}, 'worked'],
  ['a late no', async () => false, 'failed'],
  [
    'a throw',
    () => {
      throw new Error('no')
    },
    'failed',
  ],
])('a callback’s outcome: %s', async (_, call, outcome) => {
  expect(await outcomeOf(call)).toBe(outcome)
})

test.each([
  [['completed', 'running', 'queued'], ['running'], []],
  [['completed', 'failed'], [], ['completed', 'failed']],
  [['completed', 'queued'], ['queued'], []],
])('of calls that are %j, a card lists %j', (statuses, listed, whenOpen) => {
  const calls = statuses.map(status => ({ id: status, status, object: status }))
  const closed = listedCalls(calls, false)
  expect(closed.listed.map(({ status }) => status)).toEqual(listed)
  if (closed.hasFinished) expect(listedCalls(calls, true).listed.map(({ id }) => id)).toEqual(whenOpen)
})

test('long objects keep what tells them apart', () => {
  expect(shortObject('src/features/watering/schedule/southBed/valves/valves.ts')).toMatch(/^….*valves\.ts$/)
  expect(shortObject('the whole plan for the beds on the south side of the house')).toMatch(/^the whole.*…$/)
})

test('options differ in what not all of them say alike', () => {
  const small = {
    facts: [
      { label: 'Days', value: 3 },
      { label: 'Colour', value: 'green' },
    ],
  }
  const large = {
    facts: [
      { label: 'Colour', value: 'green' },
      { label: 'Lid', value: 'yes' },
    ],
  }
  expect([...differingLabels([small, large])]).toEqual(['Days', 'Lid'])
})
