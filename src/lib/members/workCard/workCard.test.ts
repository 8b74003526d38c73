import { expect, test } from 'vitest'
import type { MemberWorkCard, Message } from '../../../types'
import { memberWorkCardBlocks } from './blocks'
import {
  memberLoopWorkCardDecision,
  memberOperateWaitCardDecision,
  memberReviewWorkCardDecision,
  memberSleepWorkCardDecision,
} from './decisions'
import { memberWorkCardStreamFields } from './streamFields'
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

test('a run shows its goal and newest actions, in the desk and in the room', () => {
  expect(memberWorkCardStreamFields(waking).toolCalls).toEqual([
    { id: 'member-status', label: 'Waking up', done: false },
  ])
  expect(memberWorkCardStreamFields(working)).toMatchObject({
    text: '',
    pending: true,
    statusLabel: 'Working',
    toolCalls: [
      { label: 'Goal the pump', done: true },
      { label: 'Edit e', done: false },
      { label: 'Edit d', done: true },
      { label: 'Edit c', done: true },
    ],
  })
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
  [working, memberSleepWorkCardDecision({ kind: 'sleep' }).cardEvent, 'done', 'Asleep.'],
  [working, memberReviewWorkCardDecision({ kind: 'discard' }).cardEvent, 'done', 'Passed.'],
])('endings %#', (card, event, status, result) => {
  expect(fold(card, event)).toMatchObject({ status, result })
})

test('a hold opens a finished card again', () => {
  const wake = { decision: 'wait', reason: 'open_experiment_proposed' }
  const { cardEvent } = memberOperateWaitCardDecision({ status: 'needs_user', wake })
  expect(memberWorkCardStreamFields(fold(waking, { type: 'exit' }, cardEvent))).toMatchObject({
    text: '',
    pending: true,
    statusLabel: 'Waiting',
    toolCalls: [{ label: 'needs you: experiment review', done: false }],
  })
  expect(memberOperateWaitCardDecision({ status: 'paused' }).text).toBe('needs you: human input required')
  expect(memberOperateWaitCardDecision({ status: 'operated' }).apply).toBe(false)
})

test.each([
  [{ type: 'started' }, { statusLabel: 'Working', cardEvent: null }],
  [
    { type: 'exit', code: 0 },
    { statusLabel: 'Done', final: true },
  ],
  [
    { type: 'exit', code: 0, signal: 'SIGTERM' },
    { statusLabel: 'Stopped', cardEvent: { error: 'Wake loop stopped.' } },
  ],
  [
    { type: 'stderr', line: 'Blocked on a key' },
    { statusLabel: 'Waiting', pending: true },
  ],
  [{ type: 'stdout', line: 'unblocked one' }, { apply: false }],
] as const)('a loop says %j', (event, decision) => {
  expect(memberLoopWorkCardDecision(event, working)).toMatchObject(decision)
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
