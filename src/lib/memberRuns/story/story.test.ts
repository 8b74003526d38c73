import { expect, test } from 'vitest'
import { memberContinuityLines } from './continuityLines'
import { plainWaitClause, plainWaitReason } from './waitReason'
import { memberEscalationStory, memberHelperIntro, memberWorkSummary } from './workStory'

test.each([
  ['goal_mission_terminal:completed', 'its goal is tied to work that already finished'],
  ['It is pinned to mission m-1 (stopped)', 'its goal is tied to work that was stopped'],
  ['Mission m-1 is Done and takes no work', 'its goal is tied to work that already finished'],
  ['Clean the worktree first', 'it needs you before it can go on'],
  ['Which colour do you want?', ''],
])('a member waits: %s', (raw, clause) => {
  expect(plainWaitClause(plainWaitReason(raw))).toBe(clause)
})

const ANOTHER = 'Finished another piece of work on the pump.'

test.each<[object, string]>([
  [{ usefulChange: true, workerSummary: 'The pump runs again' }, 'Finished: The pump runs again'],
  ...['Made a commit', 'See src/pump.c', 'Use --force', 'Closed TRQ-9', 'See https://a', 'Two stages'].map(
    (workerSummary): [object, string] => [{ usefulChange: true, workerSummary }, ANOTHER],
  ),
  [{ workerSummary: 'The pump runs again' }, 'Worked on the pump.'],
  [{ target: 'Every bed gets water.' }, 'Worked on Every bed gets water.'],
  [
    { usefulChange: false, target: 'Merge the branch' },
    'Checked on the current job; nothing new to change yet.',
  ],
  [
    { status: 'needs_user', escalation: memberEscalationStory('TRQ-1 the pump', 'the valve') },
    'Could not get the pump moving after three tries, so I set it aside and started on the valve next.',
  ],
])('a run is summed up: %j', (work, summary) => {
  expect(memberWorkSummary({ status: 'OPERATED', target: 'TRQ-12: the pump', ...work })).toBe(summary)
})

test('a helper is introduced by its name', () => {
  expect(memberHelperIntro('AGY', 'm1')).toBe('Asked Antigravity (m1) for help with this step.')
  expect(memberHelperIntro(null)).toBe('Asked a helper for help with this step.')
})

test('only the same goal goes on, with the work that lies in the checkout now', () => {
  const previous = {
    schema: 'nuvro.member_operate.v1',
    status: 'failed',
    reason: 'exited 1',
    active_goal: { title: 'Mend the pump' },
    agent: { output: 'half\nway' },
  }
  const goalTitle = 'Mend  the pump'
  expect(memberContinuityLines(previous, { goalTitle: 'Sow' })).toEqual([])
  expect(memberContinuityLines({ ...previous, active_goal: null })).toEqual([])
  expect(memberContinuityLines({ ...previous, status: 'needs_user' }, { goalTitle })).toEqual([])
  expect(
    memberContinuityLines(previous, { goalTitle, inspection: { ok: true, produced: false } }),
  ).toHaveLength(3)

  const dirty = ['M a', ...[...'bcdefghij'].map(name => `?? ${name}`)]
  const inspection = { ok: true, produced: true, dirty, commits_ahead: 1 }
  expect(memberContinuityLines(previous, { goalTitle, inspection }).slice(1)).toEqual([
    expect.stringContaining('That attempt failed (exited 1). Fix'),
    expect.stringContaining('checkout: a, b, c, d, e, f, g, h (+2 more). Inspect'),
    expect.stringContaining('carries 1 commit ahead'),
    '- Last captured output: half way',
    expect.stringMatching(/^- Do NOT restart the goal/),
  ])
})
