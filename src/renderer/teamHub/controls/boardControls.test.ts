import { expect, test, vi } from 'vitest'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import type { MemberOperateResult } from '../../../types'
import type { MemberActions } from '../state/memberActions'
import { createBoardControls } from './boardControls'

const row = (actorId: string, fields: Partial<TeamHubSimRow> = {}) =>
  ({ actorId, actorKind: 'member', source: 'local', state: 'Ready', ...fields }) as TeamHubSimRow
const ok = async () => ({ ok: true })
const refused = async () => ({ ok: false, error: 'The loop is stuck.' })

function board(actions: Partial<MemberActions> = {}, awake: string[] = []) {
  const controls = createBoardControls({
    actions: { wakeMember: ok, stopWork: ok, ...actions } as MemberActions,
    onLoopCadenceControl: async () => {},
    onPrepareMember: async () => {},
    onFocusMember: () => {},
    awakeActorIds: () => new Set(awake),
  })
  const notices = new Set<string>()
  controls.state.subscribe(({ batch }) => batch.notice && notices.add(batch.notice))
  return { ...controls, notices: () => [...notices], action: () => controls.state.getState().rowActions.ada }
}

test.each([
  ['wake', false, ['Every visible member is awake.']],
  ['wake', true, ['Resuming loop cadence...', 'Resumed loop cadence.']],
  ['sleep', true, ['Sleeping 2 members...', 'Slept 2 members.']],
  [
    'sleep',
    false,
    ['Sleeping 2 members and pausing loop cadence...', 'Paused loop cadence and slept 2 members.'],
  ],
] as const)('%s of a team that is awake, loop paused: %s', async (action, isPaused, notices) => {
  const wakeMember = vi.fn(ok)
  const team = board({ wakeMember }, ['ada', 'bo'])
  await team.runTeamBatchAction(action, [row('ada'), row('bo')], isPaused)
  expect([team.notices(), wakeMember.mock.calls]).toEqual([notices, []])
})

test('a member that fails stops the rest, and is not counted as woken', async () => {
  const wakeMember = vi.fn(refused)
  const team = board({ wakeMember })
  await team.runTeamBatchAction('wake', [row('ada'), row('bo')], false)
  expect(wakeMember).toHaveBeenCalledOnce()
  expect(team.state.getState().batch).toMatchObject({ kind: 'failed', notice: 'The loop is stuck.' })
})

test('a member who may spend nothing more keeps nobody else asleep', async () => {
  const unpaid = { ok: false, code: 'budget_exceeded', error: 'Spending is off for this teammate.' }
  const team = board({ wakeMember: async id => (id === 'ada' ? unpaid : { ok: true }) })
  await team.runTeamBatchAction('wake', [row('ada'), row('bo')], false)
  expect(team.notices().at(-1)).toBe(
    'Woke 1 member and left 1 asleep whose daily spend limit allows no run now.',
  )
})

test('one run of the team tells who worked, waits, failed and was skipped', async () => {
  const waits = { ok: true, wake: { decision: 'wait', reason: 'open_experiment_proposed' } }
  const answers: Record<string, MemberOperateResult> = {
    ada: waits,
    bo: { ok: true },
    ed: { ok: true, status: 'budget_hold', reason: 'budget_exceeded' },
  }
  const team = board({ runMemberTick: async id => answers[id] ?? { ok: false } })
  await team.runTeamBatchAction(
    'operate',
    [row('ada'), row('bo'), row('cy'), row('di', { canExecute: false }), row('ed')],
    false,
  )
  expect(team.notices().at(-1)).toBe(
    'Ran 1 active work cycle · 1 experiment review waiting · 1 did not start, because its daily spend limit allows no run now · 1 failed · skipped 1 contract-blocked.',
  )
})

test('a late answer changes neither a newer press’s notice nor a sleeping row', async () => {
  let answer = () => {}
  const late = new Promise<{ ok: boolean }>(resolve => {
    answer = () => resolve({ ok: true })
  })
  const team = board({ wakeMember: () => late, stopWork: () => new Promise(() => {}) })
  const waking = [
    team.runTeamBatchAction('wake', [row('bo')], false),
    team.startMemberFromBoard(row('ada'), false),
  ]
  await team.runTeamBatchAction('sleep', [], false)
  void team.stopWorkFromBoard(row('ada'))
  answer()
  await Promise.all(waking)
  expect([team.notices().at(-1), team.action()?.label]).toEqual(['Paused loop cadence.', 'Sleeping…'])
})

test('a row tells a wake or a sleep that was refused as failed', async () => {
  const team = board({ wakeMember: refused, stopWork: async () => ({ ok: false, error: 'EPERM' }) })
  await team.startMemberFromBoard(row('ada'), false)
  expect(team.action()).toMatchObject({ state: 'failed', label: 'The loop is stuck.' })
  await team.stopWorkFromBoard(row('ada'))
  expect(team.action()).toMatchObject({ state: 'failed', label: 'Could not pause' })
})

test('a review stays cleared until the model has caught up, and a wake that failed is not "back on mission"', async () => {
  const team = board({ acceptMemberReviewAndResume: async () => ({ ok: true, resumed: false }) }, ['ada'])
  const gated = row('ada', { needsReview: true, reviewGate: { suggestedValue: 4 } as never })
  await team.acceptMemberReviewFromBoard(gated)
  team.pruneReviews([gated])
  expect([team.action()?.label, team.state.getState().review.cleared.size]).toEqual([
    '+4 REP · tap Wake for next run.',
    1,
  ])
  team.pruneReviews([row('ada')])
  expect(team.state.getState().review).toMatchObject({ kind: 'ready', cleared: new Set() })

  const passing = board({ passMemberReview: refused })
  await passing.passMemberReviewFromBoard(gated)
  expect([passing.action()?.state, passing.state.getState().review.cleared.size]).toEqual(['failed', 0])
})
