import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { teamWindow } from '../../../../test/page/teamWindow'
import { createMemberActions } from './memberActions'
import { createMemberRuns } from './memberRuns'

const ADA = 'member:p:ada'
const gate = { memberSlug: 'ada', experimentId: 'exp-1', suggestedValue: 4, headline: 'Wool', proofHint: '' }

async function open(members: Partial<Bridge>) {
  const window = teamWindow(members)
  await window.panel.loadProjectTeam('p')
  const stream = {
    memberCardsByKey: createStore(() => ({})),
    showWorkCard: vi.fn(),
    tellReview: vi.fn(),
  }
  const runs = createMemberRuns({ ...window, stream })
  const desks = { openMemberDeskThread: async () => 'desk' }
  const actions = createMemberActions({
    ...window,
    runs,
    stream,
    desks,
    openDocument: vi.fn(),
    pinModel: vi.fn(),
  })
  return { ...window, ...actions, runs, stream, isAwake: () => runs.state.getState().awake.has(ADA) }
}

test.each([
  [{ ok: true, runId: 'r' }, true, 'Ada is alive for 1 hour - keeps improving until you tap Sleep.'],
  [{ ok: false, code: 'already_running', runId: 'r' }, true, 'Ada is already awake.'],
  [{ ok: false }, false, 'Could not wake Ada.'],
])('a wake that is answered %o', async (answer, ok, told) => {
  const { wakeMember, isAwake, notice } = await open({ runMemberLoop: async () => answer })
  expect([(await wakeMember(ADA, { label: '1 hour' })).ok, isAwake(), notice()]).toEqual([ok, ok, told])
})

test('a refused wake says why to whoever wakes several', async () => {
  const refusal = { ok: false, code: 'budget_exceeded', error: 'Spending is off.' }
  const { wakeMember } = await open({ runMemberLoop: async () => refusal })
  expect(await wakeMember(ADA)).toEqual(refusal)
})

test('without the person’s word nobody is woken', async () => {
  const runMemberLoop = vi.fn()
  const { wakeMember, isAwake } = await open({
    runMemberLoop,
    createActionIntentTicket: async () => ({ ok: false }),
  })
  expect([(await wakeMember(ADA)).ok, isAwake(), runMemberLoop.mock.calls]).toEqual([false, false, []])
})

test.each([
  [false, { ok: false, code: 'not_found' }, true, 'Ada was already asleep.'],
  [true, { ok: false, code: 'not_found' }, true, 'Ada is asleep.'],
  [true, { ok: false, error: 'It would not stop.' }, false, 'It would not stop.'],
])('sleep where a tick stopped: %s, and the loop says %o', async (tick, loop, ok, told) => {
  const { stopWork, runs, isAwake, notice } = await open({
    stopMemberOperate: async () => ({ ok: tick }),
    stopMemberLoop: async () => loop,
  })
  runs.mark('awake', ADA, true)
  expect([(await stopWork(ADA)).ok, isAwake(), notice()]).toEqual([ok, !ok, told])
})

test('a tick starts once, and one that needs the person says so', async () => {
  const runMemberOperate = vi.fn<Bridge['runMemberOperate']>(async () => ({
    ok: true,
    status: 'needs_user',
    ask: 'Which bed?',
  }))
  const { runMemberTick, runs, notice } = await open({ runMemberOperate })
  const [, second] = await Promise.all([runMemberTick(ADA), runMemberTick(ADA)])
  expect([second.status, notice()]).toEqual(['already_running', 'Ada needs you: Which bed?'])
  expect(runMemberOperate.mock.calls).toMatchObject([
    ['/garden', 'ada', { maxWallSeconds: 900, confirmAutonomyPolicy: { scope: 'member-operate' } }],
  ])
  expect(runs.state.getState().operating).toEqual(new Set())
})

test.each([
  [
    { error: 'wake_failed', reason: 'wake_failed', blocked_reason: 'Wake failed: no tool' },
    'Failed: wake failed: no tool. Nothing changed.',
  ],
  [{ error: 'ENOSPC: no space left on device, write' }, 'The disk is full. Free some space and try again.'],
])('a tick that has failed with %j tells why, not its code', async (failure, told) => {
  const { runMemberTick, notice } = await open({
    runMemberOperate: async () => ({ ok: false, status: 'failed', ...failure }),
  })
  await runMemberTick(ADA)
  expect(notice()).toBe(told)
})

test.each([
  [true, 'Ada finished one job.'],
  [false, 'Ada ran one tick.'],
])('a run is told as a finished job only when it has changed something: %s', async (useful_change, told) => {
  const { runMemberTick, notice } = await open({
    runMemberOperate: async () => ({ ok: true, status: 'operated', useful_change }),
  })
  await runMemberTick(ADA)
  expect(notice()).toBe(told)
})

test.each([
  [false, true, '+4 REP collected — Ada shipment accepted.'],
  [true, true, '+4 REP — Ada accepted and back on mission.'],
  [true, false, '+4 REP collected — Ada shipment accepted.'],
])('an accepted review, resuming: %s, where a wake works: %s', async (resumeAlive, ok, told) => {
  const { acceptMemberReviewAndResume, notice } = await open({
    acceptMemberReview: async () => ({ ok: true }),
    runMemberLoop: async () => ({ ok }),
  })
  const { resumed } = await acceptMemberReviewAndResume(ADA, gate, { resumeAlive })
  expect([resumed, notice()]).toEqual([resumeAlive && ok, told])
})

test('a proposal that the person passes on ends its card, without waking the member', async () => {
  const discardMemberReview = vi.fn<Bridge['discardMemberReview']>(async () => ({ ok: true }))
  const runMemberLoop = vi.fn()
  const { passMemberReview, stream, notice } = await open({ discardMemberReview, runMemberLoop })
  await passMemberReview(ADA, gate)
  expect(discardMemberReview.mock.calls).toEqual([['/garden', 'ada', { experimentId: 'exp-1' }]])
  expect(stream.tellReview.mock.lastCall).toMatchObject(['p', { result: 'Passed.' }])
  expect([notice(), runMemberLoop.mock.calls]).toEqual([
    'Passed. Ada proposes another move at the next wake.',
    [],
  ])
})

test('the switch asks for the person’s word only to go on', async () => {
  const setMemberLoopAlwaysOn = vi.fn<Bridge['setMemberLoopAlwaysOn']>(async ({ on }) => ({
    ok: true,
    state: { running: on } as never,
  }))
  const { keepWorking, putToSleep, isAwake, panel } = await open({ setMemberLoopAlwaysOn })
  await keepWorking(ADA)
  expect(isAwake()).toBe(true)
  await putToSleep(ADA)
  expect([isAwake(), panel.findMember('p', 'ada')?.loopStatus?.leaseStatus]).toEqual([false, 'stopped'])
  expect(setMemberLoopAlwaysOn.mock.calls.map(([sent]) => sent.confirmAutonomyPolicy?.scope)).toEqual([
    'member-loop-run',
    undefined,
  ])
})
