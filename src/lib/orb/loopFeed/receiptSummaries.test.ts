import { expect, test } from 'vitest'
import { summarizeLoopReceipt } from './receiptSummaries'

const held = { held: true, hold_reason: 'merge conflict' }

test.each([
  [
    'member-operate-ava',
    { member: 'ava', status: 'done', useful_change: true, repo_sync: held, next_step: 'Sow\nThen water' },
    ['ava', 'target: Sow', 'done · held — merge conflict', null],
  ],
  ['member-operate-ava', { ok: false }, ['member', 'member tick', 'failed', false]],
  ['member-wake-ava', { reason: 'due', executed: true }, ['member', 'reason: due', 'woke · executed', null]],
  [
    'team-hub-loop-control',
    { action: 'pause', after: { updatedBy: 'kim', reason: 'frost' } },
    ['kim', 'loop brake', 'paused — frost', null],
  ],
  [
    'team-hub-loop-duration-start',
    { ok: true, infinite: true, intervalMinutes: 15 },
    ['loop', 'every 15 min', 'loop on · until stopped', true],
  ],
  ['team-hub-loop-cadence', { ticks: [{}] }, ['loop', '1 tick · 0 runnable', '0 executed', null]],
  [
    'team-hub-loop-runner',
    {
      skipped: [{ label: 'Dig' }],
      executedCount: 2,
      actions: [{ title: 'A' }, { title: 'B', executed: true }],
    },
    ['loop', '1 lane held — Dig', 'ran 2 lanes · B', null],
  ],
  [
    'team-hub-loop-runner',
    { executedCount: 0, failedActions: [{ error: 'no space left on device' }] },
    ['loop', '0 runnable', 'failed — The disk is full. Free some space and try again.', false],
  ],
  ['autoland-tick', { accept_error: 'no proof\nat all' }, ['autoland', '0 alarms', 'held — no proof', false]],
  [
    'mission-mission',
    { result: { ran_ticks: 0, tick_count: 3 } },
    ['mission', 'mission room', 'mission event', null],
  ],
])('%s with %j', (kind, receipt, [actor, saw, did, ok]) => {
  expect(summarizeLoopReceipt(`${kind}-1.json`, receipt)).toEqual({ actor, saw, did, ok })
})
