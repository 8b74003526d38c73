import { expect, test } from 'vitest'
import type { MemberWorkCard, Message } from '../../../types'
import { memberWorkCardBlocks } from './blocks'
import { endedByPerson, loopCardEvent } from './cardEvents'
import { endedCardFields } from './endedCard'
import {
  createMemberWorkCard,
  type MemberWorkCardEvent,
  memberRunSideCard,
  reduceMemberWorkCard,
} from './workCard'

const step = (kind: string, text: string): MemberWorkCardEvent => ({
  type: 'progress',
  progress: { kind, text },
})
const waking = createMemberWorkCard('ada', 1)
const fold = (card: MemberWorkCard, ...events: (MemberWorkCardEvent | null)[]) =>
  events.reduce((known, event) => reduceMemberWorkCard(known, event, 2), card)
const working = fold(
  waking,
  step('phase', 'Goal: the pump'),
  ...[...'abcde'].map(name => step('tool', `edit:  ${name}`)),
)

test('a run shows its goal and newest actions', () => {
  expect(endedCardFields(working, 'Passed', 'Passed.').toolCalls.map(({ label }) => label)).toEqual([
    'Goal the pump',
    'Edit e',
    'Edit d',
    'Edit c',
  ])
  expect(memberWorkCardBlocks(working, 'Ada')).toMatchObject([
    { text: 'Ada: Working' },
    { text: 'the pump' },
    { value: 3, max: 4, caption: 'Doing the work' },
    { title: 'Latest actions (5 total)' },
  ])
  expect(fold(working, { type: 'started' })).toEqual(createMemberWorkCard('ada', 2))
})

test.each([
  [waking, { type: 'exit' }, 'done', 'Finished. Nothing new to show.'],
  [working, { type: 'exit' }, 'done', 'Finished.'],
  [working, { type: 'exit', error: 'No\nwater' }, 'failed', 'No water'],
  [working, { type: 'error', ok: true }, 'failed', 'The run ended with an error.'],
  [waking, step('tool', ' '), 'waking', null],
  [working, endedByPerson('ada', 'Asleep'), 'done', 'Asleep.'],
  [working, endedByPerson('ada', 'Passed'), 'done', 'Passed.'],
])('endings %#', (card, event, status, result) => {
  expect(fold(card, event)).toMatchObject({ status, result })
})

test('a hold opens a finished card again', () => {
  const hold = step('waiting', 'needs you: experiment review')
  expect(fold(waking, { type: 'exit' }, hold)).toMatchObject({ status: 'working', next: hold.progress?.text })
})

test.each([
  [{ type: 'started' }, undefined],
  [
    { type: 'exit', code: 0 },
    { ok: true, result: 'Finished this wake loop.' },
  ],
  [
    { type: 'exit', code: 0, signal: 'SIGTERM' },
    { type: 'error', error: 'Wake loop stopped.' },
  ],
  [{ type: 'stderr', line: 'Blocked on a key' }, { progress: { kind: 'waiting', text: 'Blocked on a key' } }],
  [{ type: 'stdout', line: 'unblocked one' }, undefined],
] as const)('a loop says %j', (event, told) => {
  const heard = loopCardEvent(event, working)
  expect(heard).toEqual(told && expect.objectContaining(told))
})

test('the side card of a run that changed nothing doesn’t read as done', () => {
  const message = (final: boolean): Message => ({
    id: 'card',
    role: 'assistant',
    createdAt: 1,
    meta: {
      final,
      memberWorkCard: fold(waking, { type: 'exit' }),
      memberRun: { owner: 'main', slug: 'ada', seq: 1, runId: 'r', status: 'nothing' },
    },
  })
  expect(memberWorkCardBlocks(memberRunSideCard(message(true)))).toMatchObject([
    { text: 'ada: Nothing changed' },
    { caption: 'Nothing changed' },
    { tone: 'default' },
  ])
  expect(memberRunSideCard(message(false))).not.toHaveProperty('outcome')
  expect(fold(memberRunSideCard(message(true))!, null)).not.toHaveProperty('outcome')
})
