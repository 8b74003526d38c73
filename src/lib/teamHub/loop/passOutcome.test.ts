import { expect, test } from 'vitest'
import { passOutcome, withWayOut } from './passOutcome'

const failed = (error: string, fields: object = {}) => ({
  ok: true,
  executedCount: 0,
  failedActions: [{ missionId: 'm1', error, ...fields }],
})
const waitsForGoal = {
  ok: true,
  executedCount: 0,
  skippedActions: [
    { missionId: 'm1', errorCode: 'native_goal_not_started', skipReason: 'needs_native_goal_start' },
  ],
}

test.each([
  [{ ok: true, executedCount: 2 }, 'worked', ''],
  [{ ok: true, executedCount: 0, skippedActions: [{ skipReason: 'owner_not_member' }] }, 'idle', ''],
  [
    {
      ok: true,
      executedCount: 0,
      skippedActions: [{ skipReason: 'spend_limit', error: 'Spending is off.' }],
    },
    'idle',
    'One piece of work waits: Spending is off.',
  ],
  [
    {
      ok: true,
      executedCount: 0,
      skippedActions: [{ skipReason: 'owner_asleep', error: 'Ava was put to sleep.' }],
    },
    'idle',
    'One piece of work waits: Ava was put to sleep.',
  ],
  [{ ok: true, executedCount: 0, isBusy: true }, 'busy', ''],
  [{ ok: true, executedCount: 0, paused: true, ticks: 0 }, 'paused', ''],
  [
    failed('nuvro mission run m1 --json failed: exit 1: disk quota reached\nat x'),
    'failed',
    'One piece of work failed: disk quota reached at x. To stop that mission, run "nuvro mission stop m1" in a terminal.',
  ],
  [
    failed('nuvro mission run m1 failed: exit null: spawn nuvro ENOENT'),
    'failed',
    /^The Nuvro CLI is not installed.*Computer\.$/,
  ],
  [{ ...failed('x'), executedCount: 1 }, 'worked', /failed: x\./],
  [{ ...failed('x'), executedCount: 1, memberOperateKicked: true }, 'failed', /failed: x\./],
  [{ ok: true, executedCount: 1, memberOperateKicked: true }, 'worked', ''],
  [
    { ok: true, executedCount: 0, ticks: [{ ok: true, summary: waitsForGoal }] },
    'failed',
    /^One mission needs a Codex goal.*stop m1"/,
  ],
  [{ ok: false, ticks: [{ stderr: 'Session ID already in use' }] }, 'failed', /^A stuck Claude session/],
  [{ ok: false, error: 'x timed out after 9ms' }, 'failed', 'The last tick failed.'],
])('%j is told as %s', (receipt, kind, sentence) => {
  const outcome = passOutcome(receipt)
  expect(outcome.kind).toBe(kind)
  expect(withWayOut(outcome)).toEqual(
    typeof sentence === 'string' ? sentence : expect.stringMatching(sentence),
  )
})
