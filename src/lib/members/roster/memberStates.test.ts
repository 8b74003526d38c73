import { expect, test } from 'vitest'
import { normalizeMemberAlwaysOnState, resolveMemberAlwaysOnIntervalMinutes } from './alwaysOnState'
import { normalizeMemberLoopStatus } from './loopStatus'

test.each([
  [
    { state: 'Working', lease_status: 'odd', running: 1, tuskel_event: { id: 'e' } },
    { state: 'ready', leaseStatus: 'running', running: true, tuskelEvent: null, safeStop: '' },
  ],
  [
    { reflection: { summary: 'Test  first' } },
    { reflection: 'Test first', selfImprovementProof: 'Next run improves: Test first' },
  ],
  [
    {
      status: 'blocked',
      tuskelEvent: { id: 'e', content: 'c', feedPath: '/feed', agent: { ok: 'yes', status: 0 } },
    },
    { state: 'blocked', tuskelFeedPath: '/feed', tuskelEvent: { agent: { ok: null, status: 0 } } },
  ],
])('the loop status %j', (given, normalized) => {
  expect(normalizeMemberLoopStatus(given)).toMatchObject(normalized)
})

test.each([
  [
    { on: 'true', intervalMinutes: '30', dailyCapUsd: '$5', reservationUsd: '$1', workingSince: '7' },
    { on: false, intervalMinutes: 30, dailyCapUsd: 5, reservationUsd: null, workingSince: null },
  ],
  [
    { intervalMinutes: 0, dailyCapUsd: ' ', reservationUsd: '1', no_progress_count: -2, last_error: 'x' },
    { intervalMinutes: 15, dailyCapUsd: null, reservationUsd: 1, noProgressCount: 0, lastError: 'x' },
  ],
  [
    { dailyCapUsd: 0, reservationUsd: -1, engineLimit: { model: 'm' } },
    { dailyCapUsd: 0, reservationUsd: null, engineLimit: null },
  ],
])('the switch %j, also when it is stored and read again', (given, normalized) => {
  const state = normalizeMemberAlwaysOnState(given)
  expect(state).toMatchObject(normalized)
  expect(normalizeMemberAlwaysOnState(state)).toEqual(state)
})

test.each([
  [0.5, 30, 1],
  [5000, 30, 1440],
  [undefined, 2.5, 2.5],
  ['soon', 0, 15],
])('asked for %j minutes, a member with %j gets %j', (requested, intervalMinutes, stored) => {
  expect(resolveMemberAlwaysOnIntervalMinutes(requested, { intervalMinutes })).toBe(stored)
})
