import { expect, test } from 'vitest'
import { aLoop } from '../../../../test/support/teamHub'
import type { Message, RoomMessageMeta } from '../../../types'
import { insertStoppedTaskUpdates } from '../../chat/thread/stoppedTasks'
import type { RosterRow } from '../roster/rosterRows'
import { liveWorkNodes } from './workNodes'
import { allWorkRows, type FeedEntry, roomWorkRows, taskWorkRows } from './workRows'

const none = new Set<string>()
const facts = { members: [], feed: [], running: none, startedThisSession: none, seen: none }
const room = { ...facts, messages: [], selectedSlug: '', selectedReplying: false, roomThreadId: 'desk' }
const ada = (more: Partial<RosterRow>) => ({ slug: 'ada', name: 'Ada', alwaysOn: {}, ...more }) as RosterRow
const chat = (threadId: string, status = 'running'): FeedEntry => ({
  threadId,
  status,
  threadTitle: threadId,
  detail: '',
  nuvroContext: { teamMember: 'ada' },
})
const ofTask = (id: string, meta: RoomMessageMeta): Message => ({
  id,
  role: 'assistant',
  origin: 'task',
  createdAt: 1,
  text: id,
  meta: { threadId: 't', ...meta },
})
const handoff: Message[] = [
  { id: 'q', role: 'user', createdAt: 1, text: 'Fix the gate' },
  ofTask('start', { kind: 'task_started', taskOwner: 'ada' }),
]
const update = (id: string, meta?: RoomMessageMeta) => ofTask(id, { kind: 'task_update', ...meta })

test.each<[RoomMessageMeta | undefined, string[]]>([
  [undefined, ['stopped']],
  [{}, ['finished']],
  [{ supervisorDecision: 'ask' }, ['needs_you']],
  [{ supervisorDecision: 'wait' }, []],
  [{ supervisorDecision: 'wait', taskStatus: 'Blocked' }, ['stopped']],
])('a handed-off task whose last update is %o', (meta, states) => {
  const rows = taskWorkRows(meta ? [...handoff, update('u', meta)] : handoff, facts)
  expect(rows).toMatchObject(states.map(state => ({ state, who: 'Ada', what: 'Fix the gate' })))
})

test('a row that was opened stays away until its task has more to say', () => {
  const messages = [...handoff, update('first')]
  const seen = new Set(roomWorkRows({ ...room, messages }).map(({ seenKey }) => seenKey))
  expect(roomWorkRows({ ...room, messages, seen })).toEqual([])
  expect(roomWorkRows({ ...room, messages: [...messages, update('second')], seen })).toMatchObject([
    { result: 'second' },
  ])
})

test('only a task that is neither alive nor has spoken gets a note in its chat', () => {
  const messages = [
    ...handoff,
    ofTask('other', { kind: 'task_created', threadId: 'o' }),
    update('u', { threadId: 'o' }),
  ]
  expect(insertStoppedTaskUpdates(messages, none, none).map(({ id }) => id)).toEqual([
    'q',
    'start',
    'm_job_stopped_t',
    'other',
    'u',
  ])
  expect(insertStoppedTaskUpdates(messages, new Set('t'), none)).toBe(messages)
})

test('a teammate who needs the person says so in its own room and in all work', () => {
  const members = [ada({ loopStatus: aLoop({ state: 'needs_you', blocker: 'May I?' }) })]
  const asking = [{ state: 'needs_you', result: 'May I?' }]
  expect(roomWorkRows({ ...room, members })).toEqual([])
  expect(roomWorkRows({ ...room, members, selectedSlug: 'ada' })).toMatchObject(asking)
  expect(allWorkRows({ ...facts, members, rooms: [] })).toMatchObject(asking)
})

test('one who answers shows the request and not an old goal; its chats join its row, or are numbered', () => {
  const members = [
    ada({ present: true, currentRequest: 'Why?', loopStatus: aLoop({ goal: 'Old', now: 'Idle' }) }),
  ]
  expect(roomWorkRows({ ...room, members })).toMatchObject([{ what: 'Why?' }])
  const feed = [chat('desk'), chat('a'), chat('b')]
  expect(roomWorkRows({ ...room, members, feed })).toMatchObject([
    { key: 'member:ada', threadId: 'a' },
    { key: 'feed:b' },
  ])
  expect(allWorkRows({ ...facts, feed, rooms: [] }).map(({ who }) => who)).toEqual([
    'Ada 1',
    'Ada 2',
    'Ada 3',
  ])
})

test('the helpers of one chat are a swarm, in which one error told twice is one line', () => {
  const helpers = (['working', 'finished', 'failed', 'failed'] as const).map((status, at) => ({
    threadId: 't',
    threadTitle: 'Beans',
    running: true,
    helper: { id: String(at), status, model: '', task: '', startedAt: 1, response: 'No network' },
  }))
  expect(liveWorkNodes('p', [], helpers, 2)).toMatchObject([
    {
      name: 'Beans swarm',
      state: 'working',
      verb: '1/4 done · 1 running · 2 failed',
      children: [{}, {}, { name: '2 failed · same error' }],
    },
  ])
  expect(liveWorkNodes('p', [], helpers, 86_400_000)).toMatchObject([{ kind: 'helper', state: 'working' }])
})
