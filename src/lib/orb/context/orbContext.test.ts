import { expect, test } from 'vitest'
import { buildOrbContext } from './orbContext'

const now = Date.parse('2026-03-04T12:00:00Z')
const hoursAgo = (hours: number) => now - hours * 3_600_000
const task = (status: string, title: string, hours = 1, more = {}) => ({
  id: title,
  status,
  title,
  updated_at: new Date(hoursAgo(hours)).toISOString(),
  ...more,
})
const thread = (title: string, hours = 1, more = {}) => ({
  id: title,
  title,
  updatedAt: hoursAgo(hours),
  ...more,
})
const QUIET = ["what's moving", 'plan today', 'show me around']

test.each([
  ['an empty project', {}, QUIET],
  ['odd input', { tasks: [null, 3, task('in_progress', 'Sow'), task('done', 'Dig')], threads: 'x' }, QUIET],
  ['notes without today', { nowMd: 'Beans' }, ['log what shipped', "what's moving", 'plan today']],
  ['notes with today', { nowMd: 'orb: go · 2026-03-04' }, QUIET],
  [
    'a busy project',
    {
      tasks: [
        task('review', 'A', 1, { metadata: { agent_certified: 'true' } }),
        task('review', 'B', 1, { review: { agent_review_pass_count: 2 } }),
        task('review', 'Review: login copy', 2, {
          review: { agent_certified: true, approval_status: 'revise' },
        }),
        task('blocked', 'C'),
        task('failed', 'D'),
        task('failed', 'Stopped', 1, { events: [{ event_type: 'completed', actor: 'human' }] }),
      ],
    },
    ['accept 2 reviews', 'Review: login copy', 'unblock 1 failed task'],
  ],
  [
    'a chat that moves have named, beside chats that do not count',
    {
      threads: [
        thread('Tap', 0, { id: 'desk_p_dovuvuru_bg_tap' }),
        thread('Archived', 0, { archivedAt: 1 }),
        thread('pick up Dovuvuru: pick up Dovuvuru: plan today'),
      ],
    },
    ['pick up plan today', "what's moving", 'plan today'],
  ],
  [
    'a chat and a backlog task about claimed work',
    {
      tasks: [task('doing', 'Fix the pump'), task('todo', 'Fix the pump today')],
      threads: [thread('Fix the pump')],
    },
    ['keep going on Fix the pump', "what's moving", 'plan today'],
  ],
  [
    'stale, blocked and waiting work',
    { tasks: [task('claimed', 'Sow', 25), task('stalled', 'Resume: dig'), task('open', 'x'.repeat(100))] },
    ['unstick: dig', 'finish Sow', `start: ${'x'.repeat(47)}…`],
  ],
])('the moves for %s', (_, reading, labels) => {
  expect(buildOrbContext({ ...reading, now }).suggestions.map(({ label }) => label)).toEqual(labels)
})

test('the greeting tells the first two facts, and counts one piece of work once', () => {
  const titles = ['Fix the login loop', 'Fix the login loop on Safari', 'fix it', 'fix it later']
  const { beats } = buildOrbContext({
    now,
    threads: [...titles.map(title => thread(title)), thread('Cold', 49)],
    tasks: [task('doing', 'Sow')],
    memberLoops: [{ member: 'ava' }],
  })
  expect(beats).toEqual(['3 threads are warm. One task is mid-flight.', 'Tap the next move.'])
})
