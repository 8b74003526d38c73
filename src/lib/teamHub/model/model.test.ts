import { expect, test } from 'vitest'
import {
  aLoop,
  aMember,
  aMission,
  aReceipt,
  aRun,
  aTask,
  type Hub,
  hubNow,
  hubOf,
  said,
} from '../../../../test/support/teamHub'
import { buildTeamHubSimRows, findTeamHubMemberReviewGate, teamHubRoomMatchesMemberSearch } from '.'

const card = (passes: number) =>
  aTask({ status: 'review', review: { approval_status: 'pending', agent_review_pass_count: passes } })

test('an idle member has a room and a rating, and can be searched for', () => {
  const { summary, rooms } = hubOf({ team: [aMember('ops-lead')] })
  expect(summary).toBe('1 actor is working on long-term goals. 0 active. 0 needs you. 0 validated.')
  expect(rooms[0]!.performance.attributes.map(({ score }) => score)).toEqual([87, 52, 48, 62, 54, 66])
  expect(rooms[0]!.performance.overall).toBe(60)
  expect(['OPS_LEAD', 'ops zebra'].map(query => teamHubRoomMatchesMemberSearch(rooms[0]!, query))).toEqual([
    true,
    false,
  ])
})

test.each<[string, Hub, string, string]>([
  ['a mission that is due', { missions: [aMission()] }, 'run_now', 'due 2025-01-01T00:15:00Z'],
  ['one second earlier', { missions: [aMission()], now: hubNow - 1000 }, 'scheduled', '2025-01-01T00:15:00Z'],
  [
    'a cadence beyond the calendar',
    { missions: [aMission({ cadence: '99999999999999h' })] },
    'scheduled',
    'scheduled',
  ],
  [
    'a blocked mission',
    { missions: [aMission({ status: ' Blocked ' })] },
    'paused',
    'after approval or revision.',
  ],
  ['a goal without a task', { goals: { items: ['Grow'] } }, 'run_now', 'now.'],
  [
    'a goal that a task carries',
    { goals: { items: ['GROW'] }, tasks: [aTask({ objective: 'Grow' })] },
    'running',
    'wait for validation or failure.',
  ],
  [
    'retries used up',
    { tasks: [aTask({ metadata: { retries: ' 2 ', max_retries: 2 } })] },
    'retry_limited',
    'paused until retry budget resets.',
  ],
])('the loop and %s', (_, hub, state, next) => {
  expect(hubOf(hub).loopExecutions).toMatchObject([{ state, nextCheckLine: `Next tick: ${next}` }])
})

test('what the person has stopped asks for nothing, and the loop does not begin its goal anew', () => {
  const ended = { event_id: 'e1', task_id: 't1', version: 1, event_type: 'completed', created_at: 1 }
  const stopped = aTask({ status: 'failed', objective: 'Grow', events: [{ ...ended, actor: 'human' }] })
  expect(hubOf({ goals: { items: ['Grow'] }, tasks: [stopped] })).toMatchObject({
    runs: [],
    loopExecutions: [],
  })
})

test.each<[string, Hub, object]>([
  ['a card with two passes', { tasks: [card(2)] }, { state: 'needs', loopStage: 'review' }],
  ['a card with three passes', { tasks: [card(3)] }, { state: 'passed', loopStage: 'review' }],
  [
    'a claim',
    { tasks: [aTask({ claimed_by: 'agent:ops-lead' })] },
    { coordination: { line: 'Claimed by Ops Lead' } },
  ],
  [
    'a missing proof',
    { tasks: [aTask({ messages: said('ABC-12 lacks a receipt', 'Supervisor decision: ASK') })] },
    { detail: 'Proof missing: ABC-12; decision ask' },
  ],
  [
    'a failure beside a proof',
    { runs: [aRun({ receipt: aReceipt({ success: false }), review: { proof: 'ok' } })] },
    { state: 'needs', validation: { state: 'failed' } },
  ],
  [
    'a diff',
    { runs: [aRun({ receipt: aReceipt({ diffs: [{ path: 'a/b/c.txt' }, {}] }) })] },
    {
      filmRoom: {
        artifactExcerpt: 'Structured diffs:\nFile: b/c.txt',
        replayLines: ['Replay: 1 structured diff captured'],
      },
    },
  ],
])('the run of %s', (_, hub, run) => {
  expect(hubOf(hub).runs).toMatchObject([run])
})

test('a room asks for the failed proof of a run that ranks behind a quiet one', () => {
  const failed = aRun({
    id: 'r2',
    state: 'waiting',
    receipt: aReceipt({ success: false, error: 'Lint failed' }),
  })
  expect(hubOf({ runs: [aRun({ state: 'running' }), failed] }).rooms[0]!.pulse.needsLine).toBe('Lint failed')
})

test.each<[string, Parameters<typeof aLoop>[0], object]>([
  ['a stopped loop', { state: 'blocked', leaseStatus: 'stopped' }, { state: 'Ready', needsReview: false }],
  ['an error', { state: 'needs_you', blocker: 'unexpected error' }, { state: 'Needs you', reviewGate: null }],
  [
    'an experiment',
    { state: 'needs_you', blocker: 'See exp-42.' },
    { reviewGate: { memberSlug: 'ava', experimentId: 'exp-42' } },
  ],
])('the row of %s', (_, loop, row) => {
  const hub = hubOf({ team: [aMember('ava', { loopStatus: aLoop(loop) })] })
  const rows = buildTeamHubSimRows(hub)
  expect(rows).toMatchObject([row])
  expect(findTeamHubMemberReviewGate(hub, rows[0]!.actorId)).toEqual(rows[0]!.reviewGate)
})

test('the morning loop goes from ready cards to closed, for that day only', () => {
  const accepted = (accepted_at: number) =>
    aTask({ status: 'done', metadata: { approval_status: 'accepted', accepted_at } })
  const lines = [card(2), accepted(hubNow), accepted(hubNow - 86_400_000)].map(
    task => hubOf({ tasks: [task] }).gmMode.morningLoopLine,
  )
  expect(lines).toEqual(['1 certified card ready', 'Morning loop closed', 'Morning loop waiting'])
})
