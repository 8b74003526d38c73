import { expect, test, vi } from 'vitest'
import { adoptReplyAsGoal, replyGoalTitle } from './replyGoal'

const stuck = {
  needs_user: true,
  reason: 'goal_mission_terminal:stopped',
  active_goal: { title: 'Mend the pump' },
}
const free = { action: 'goal_created', goal: { id: 'g1' } }
const tied = { action: 'goal_updated', goal: { mission_id: 'm1' } }
const FRESH = 'Sow (started fresh)'

test.each([
  ['a new goal', stuck, '- [x] --Sow', [free], ['Sow'], { adopted: true, goalId: 'g1', freshStart: false }],
  [
    'the stuck goal’s words',
    stuck,
    'mend the PUMP.',
    [free],
    ['mend the PUMP (started fresh)'],
    { freshStart: true },
  ],
  ['an older goal that is tied', stuck, 'Sow', [tied, free], ['Sow', FRESH], { adopted: true, title: FRESH }],
  ['tied both times', stuck, 'Sow', [tied, tied], ['Sow', FRESH], { reason: 'same_goal_still_tied' }],
  [
    'another action',
    stuck,
    'Sow',
    [{ ok: true, action: 'goal_kept' }],
    ['Sow'],
    { reason: 'goal_command_failed' },
  ],
  ['a command that throws', stuck, 'Sow', [], ['Sow'], { reason: 'goal_command_failed', error: 'gone' }],
  ['only list marks', stuck, '- [ ] *', [], [], { reason: 'empty_reply' }],
  [
    'a plain question',
    { needs_user: true, ask: 'Red?' },
    'Sow',
    [],
    [],
    { reason: 'not_waiting_on_ended_goal' },
  ],
  ['a run that doesn’t wait', { ...stuck, needs_user: false }, 'Sow', [], [], { adopted: false }],
])('a reply as a goal: %s', async (_case, latest, text, answers, titles, result) => {
  const left = [...answers]
  const runMemberCommand = vi.fn(async (_args: string[]) => left.shift() ?? Promise.reject(new Error('gone')))
  expect(await adoptReplyAsGoal({ slug: 'ada', text, latest, runMemberCommand })).toMatchObject(result)
  expect(runMemberCommand.mock.calls.map(([args]) => args[2])).toEqual(titles)
})

test('a long reply is cut between words', () => {
  expect(replyGoalTitle('carrots, '.repeat(40))).toBe(Array(17).fill('carrots').join(', '))
})
