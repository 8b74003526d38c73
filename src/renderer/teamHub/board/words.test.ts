import { expect, test } from 'vitest'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import { runActionOf } from '../panels/runAction'
import { memberRowPrimaryState, memberRowStatusLine } from './rowWords'
import { humanizeWorkLine, plainMemberRoomText } from './workLines'

test.each([
  [' ', 'No active work yet.'],
  ['tick: close_loop: GAR-7 task_projection:GAR-7', 'Closing GAR-7 GAR-7'],
  ['tick: nearest_open_loop gar-7', 'Closing nearby open loop GAR-7.'],
  ['nearest_open_loop', 'Closing a nearby open loop.'],
  ['Last loop completed', 'Latest loop completed.'],
  ['Waiting on next proof step for Prove one bounded step toward frost_watch', 'Next: frost watch'],
  ['wait: open_experiment_proposed', 'wait experiment review'],
])('the work line "%s" reads "%s"', (raw, plain) => expect(humanizeWorkLine(raw)).toBe(plain))

test('a room’s text loses its jargon', () =>
  expect(plainMemberRoomText('Ada finished one local Codex tick.\n\n\n\nWaiting on experiment review ')).toBe(
    'Ada finished one job.\n\npaused until you approve the next plan',
  ))

test.each([
  ['Needs you', 'failed', true, true, 'Failed'],
  ['Working', 'paused', true, true, 'Asleep'],
  ['Blocked', 'working', true, true, 'Needs you'],
  ['Waiting', 'working', false, true, 'Holding'],
  ['Ready', undefined, false, true, 'Working'],
  ['Ready', undefined, true, true, 'Holding'],
  ['Done', undefined, false, false, 'Asleep'],
] as const)(
  'a row that is %s, pressed %s, awake %s, operating %s says %s',
  (state, action, awake, operating, word) =>
    expect(memberRowPrimaryState({ state }, action && { state: action }, awake, operating)).toBe(word),
)

test.each([
  ['Needs you', { cycleLabel: 'Review', reviewGate: { suggestedValue: 4 } }, 'Review · Accept for +4 REP'],
  ['Holding', { proof: 'Proof status: no task proof yet.' }, 'Idle'],
  ['Asleep', { proof: 'Tests pass' }, 'Latest: Tests pass'],
] as const)('the status line of a row that says %s', (word, row, line) =>
  expect(memberRowStatusLine({ proof: '', ...row } as TeamHubSimRow, word, false)).toBe(line),
)

test.each([
  ['mission:1', 'running', 'quiet', true, 'Sleep'],
  ['mission:1', 'needs', 'needs_judgment', false, 'Wake'],
  ['task:1', 'queued', 'needs_judgment', false, 'Cancel'],
  ['task:1', 'passed', 'needs_judgment', false, 'Review'],
  ['task:1', 'passed', 'quiet', false, 'Clear'],
] as const)('the run %s, %s and %s, awake %s, offers %s', (id, state, attention, isActive, action) =>
  expect(runActionOf({ id, state, attention }, isActive)).toBe(action),
)
