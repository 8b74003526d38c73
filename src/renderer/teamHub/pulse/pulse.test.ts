import { expect, test } from 'vitest'
import { computeHeartbeatStats, openFeedClaims } from './heartbeat'
import { formatPulseAge } from './pulseAge'

const now = Date.parse('2026-03-10T10:15')
const post = (created_at: string, tuskel?: object, id = created_at) => ({
  id,
  created_at,
  post_type: 'agent_post',
  metadata: { tuskel },
})

test.each([
  ['10T09:30', 22],
  ['10T10:00', 22],
  ['10T10:05', 23],
  ['09T11:05', 0],
  ['09T10:55', -1],
])('at 10:15 on the 10th a post of %s is in bucket %i', (time, bucket) =>
  expect(computeHeartbeatStats([post(`2026-03-${time}`)], [], now).sparkBuckets.indexOf(1)).toBe(bucket),
)

test('the day counts from midnight, and whoever was active within five minutes is working', () => {
  const posts = [
    post('2026-03-09T22:00', { kind: 'result' }),
    post('2026-03-10T09:00', { kind: 'failed' }),
    post('2026-03-10T08:00', { kind: 'result' }),
  ]
  const roster = ['10:13', '10:10'].map(time => ({
    role: 'agent',
    nuvro: { last_active: `2026-03-10T${time}` },
  }))
  expect(computeHeartbeatStats(posts, roster, now)).toMatchObject({
    pulsesToday: 2,
    completedToday: 1,
    needsAttention: 1,
    workingNow: 1,
    lastAgentPostIso: '2026-03-10T09:00',
  })
})

test('a claim is open until a result or a failure names it', () => {
  const claim = (id: string, more = {}) => post('', { kind: 'claim', ...more }, id)
  const ends = [post('', { kind: 'result', refs: ['a'] }), post('', { kind: 'failed', claim_id: 'job' })]
  const posts = [
    claim('a'),
    claim('b', { claim_id: 'job' }),
    claim('c', { status: 'done' }),
    claim('d'),
    ...ends,
  ]
  expect(openFeedClaims(posts).claims).toMatchObject([{ id: 'd', agentName: 'Agent' }])
})

test.each([
  [0.5, 'Just now'],
  [59, '59 min ago'],
  [60, '1 hr ago'],
  [1440, '1 day ago'],
])('%d minutes read "%s"', (minutes, age) => expect(formatPulseAge(now - minutes * 60_000, now)).toBe(age))
