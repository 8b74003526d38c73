import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { createLoopStatus } from './loopStatus'

const PLACES: Record<string, string> = {
  latest: '.nuvro/state/member-loops/ada.latest.json',
  lease: '.nuvro/state/member-loops/ada.lock.json',
  stop: '.nuvro/state/member-loops/ada.stop.json',
  wake: 'nuvro/runs/member-wake-ada-1.json',
  goals: 'nuvro/team/ada/goals.json',
}
const NOW = 1000
const statusOf = createLoopStatus({ isInFlight: () => false, now: () => NOW })

function projectWith(files: Record<string, unknown>): string {
  const root = temporaryFolder()
  for (const [name, value] of Object.entries(files))
    writeTree(root, { [PLACES[name] ?? name]: JSON.stringify(value) })
  return root
}

const completed = { status: 'completed' }
const goalsWith = (...experiments: object[]) => ({
  goals: [{ title: 'Old' }, { title: 'Water', status: 'active', experiments }],
})
const intro = { id: 'exp-2', title: 'Try the new intro', status: 'Proposed', created_at: '2' }
const review = (id: string) => `nuvro member review ada ${id} --accept`

test.each<[string, Record<string, unknown>, object]>([
  [
    'new',
    {},
    {
      state: 'ready',
      now: 'Ready for next wake.',
      leaseStatus: 'idle',
      goal: null,
      merge: { branch: null },
      safeStop: 'nuvro member loop ada --stop --json',
    },
  ],
  [
    'stopped',
    { stop: {}, latest: completed },
    { state: 'ready', leaseStatus: 'stopped', now: 'Asleep — tap Wake when you want another run.' },
  ],
  [
    'at work elsewhere',
    {
      lease: { pid: process.pid, expires_at_ms: NOW + 1 },
      latest: { finished_at: '2026-01-01T09:00:00+02:00', interval_ms: 60_000 },
      wake: { created_at: '2026-01-01T08:00:00Z', finishedAt: 'never' },
    },
    {
      state: 'working',
      running: true,
      lastWakeAt: '2026-01-01T08:00:00Z',
      nextWakeAt: '2026-01-01T08:01:00.000Z',
    },
  ],
  [
    'left behind by a dead run',
    { lease: { pid: 2 ** 30, expires_at_ms: NOW + 1 }, stop: {} },
    { state: 'ready', leaseStatus: 'stale' },
  ],
  [
    'past its lease',
    { lease: { pid: process.pid, expires_at_ms: NOW }, latest: { finished_at: '2026', interval_ms: 1 } },
    { leaseStatus: 'stale', nextWakeAt: null },
  ],
  ['skipped', { latest: { status: 'skipped' } }, { leaseStatus: 'skipped', now: 'Last loop skipped' }],
  ['failed', { latest: { status: 'failed' }, stop: {} }, { state: 'blocked', now: 'Latest loop failed.' }],
  [
    'failed, in other letters',
    { latest: { status: 'Failed' } },
    { state: 'blocked', blocker: null, now: 'Blocked before the next safe wake.' },
  ],
  [
    'asking',
    { latest: { status: 'failed' }, goals: goalsWith({ status: 'blocked', block: { ask: 'Which bed?' } }) },
    { state: 'needs_you', now: 'Which bed?', goal: 'Water' },
  ],
  [
    'waiting for a review',
    {
      latest: completed,
      wake: { decision: 'wait', next_command: review('exp-2') },
      goals: goalsWith(intro, { ...intro, id: 'exp-1', title: 'Older', created_at: '1' }),
    },
    { state: 'waiting', now: 'Waiting on Try the new intro', wakeNextCommand: review('exp-2') },
  ],
  [
    'with nothing to wait for',
    { latest: completed, wake: { decision: 'wait', next_command: ' nuvro task list ' } },
    { state: 'ready', now: 'wait: latest wake', wakeNextCommand: 'nuvro task list' },
  ],
  [
    'reviewed since its wake',
    {
      latest: completed,
      wake: { current_experiment: intro, next_command: review('exp-2') },
      goals: goalsWith({ ...intro, status: 'accepted' }),
    },
    { now: 'Last loop completed', wakeNextCommand: null },
  ],
  ['done', { latest: completed, wake: { current_experiment: {} } }, { state: 'done' }],
  [
    'with proof',
    { latest: { ...completed, receipt_path: 'r.json', decisions: { run: 2, wait: 1 } } },
    { proof: 'completed: run x2, wait x1' },
  ],
  [
    'with receipts outside the project',
    { latest: { receipt_path: '../r.json', tick_receipts: ['../r.json', ''] }, wake: { decision: 'tick' } },
    { proof: null, receiptPath: '../r.json', wakeDecision: null },
  ],
  [
    'with work to merge',
    {
      latest: {
        execution_worktree: { branch: 'b', inspection: { commits_ahead: 0 } },
        progress_head: 'abc',
        prState: 'open',
      },
      wake: { pr_url: 'u' },
      '.nuvro/state/tuskel-feed.jsonl': {
        schema: 'nuvro.tuskel.member_feed_event.v1',
        member: 'ada',
        id: 'e1',
      },
      '.nuvro/state/tasks.projection.json': {
        tasks: [
          {
            id: 't',
            claimed_by: 'ada',
            status: 'review',
            result: 'Watered the beans.',
            review: { receipt_path: 'v.json' },
          },
        ],
      },
      'v.json': { task_id: 't', result: { passed: true } },
    },
    {
      merge: { branch: 'b', headSha: 'abc', commitsAhead: 0, prUrl: 'u', prState: 'open' },
      tuskelEvent: { id: 'e1' },
      tuskelFeedPath: expect.stringMatching(/tuskel-feed\.jsonl$/),
      lastWorkUpdate: { taskId: 't', verified: true },
    },
  ],
])('a member that is %s', async (_, files, status) => {
  expect(await statusOf(projectWith(files), 'ada')).toMatchObject(status)
})

test.each([
  'nuvro/team/ada/goals.json',
  ...['lock', 'spend'].map(kind => `.nuvro/state/member-loops/ada.${kind}.json`),
])('a damaged %s is named before it keeps a run from starting', async file => {
  const root = temporaryFolder()
  writeTree(root, { [file]: '{ torn' })
  const now = expect.stringMatching(`^The file ${file} is damaged\\. .*elete it`)
  expect(await statusOf(root, 'ada')).toMatchObject({ state: 'needs_you', now, blocker: now })
})

test('the wake that was written last counts, and never a namesake’s', async () => {
  const older = 'nuvro/runs/member-wake-ada-2.json'
  const root = projectWith({
    wake: { decision: 'newest' },
    [older]: { decision: 'older' },
    'nuvro/team/ada-two/MEMBER.md': '',
    'nuvro/runs/member-wake-ada-two-3.json': { decision: 'another’s' },
  })
  utimesSync(join(root, older), 1, 1)
  expect(await statusOf(root, 'ada')).toMatchObject({
    wakeDecision: 'newest',
    wakeReceiptPath: join(root, PLACES.wake!),
  })
})
