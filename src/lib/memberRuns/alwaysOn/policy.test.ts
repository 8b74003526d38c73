import { expect, test } from 'vitest'
import { accountingHold } from '../spend/spendPolicy'
import { taskEvidenceDigest, usefulWorkFingerprint } from './evidence'
import { applyKeepWorkingOutcome, keepWorkingOutcome, keepWorkingStateOf } from './keepWorkingRecord'
import { decideKeepWorkingNextRun, decideKeepWorkingTick } from './policy'
import { steeringItemsFromContent } from './steering'

const at = (time: string) => `2026-03-01T${time}:00.000Z`
const ready = { on: true, hasActiveRun: false, steeringItems: ['old'], budgetHold: null }
const remembered = (record = {}) => keepWorkingStateOf({ steeringSeen: ['old'], ...record })
const idle = { lastOutcomeKey: 'no_progress:no_useful_change:a', lastOutcomeAt: at('10:00') }
const budgetHold = accountingHold('accounting_corrupt', 'the books are torn')

test.each<[object, object | null]>([
  [
    { status: 'operated', useful_change: false },
    { kind: 'no_progress', reason: 'no_useful_change' },
  ],
  [{ status: 'Timed_Out' }, { kind: 'progress', reason: 'timed_out' }],
  [
    { status: 'operated', needs_user: true, ask: 'Which\n one?', reason: 'x' },
    { kind: 'needs_you', reason: 'Which one?' },
  ],
  [
    { status: 'paused', pause_reason: 'lunch' },
    { kind: 'stopped', reason: 'lunch' },
  ],
  [{ status: 'failed' }, { kind: 'no_progress', reason: 'failed', failed: true }],
  [
    { status: 'skipped', early_exit: { reason: 'busy' }, reason: 'x' },
    { kind: 'no_progress', reason: 'busy' },
  ],
  [{ status: 'rate_limited' }, null],
])('the receipt %j means %j', (receipt, outcome) => {
  expect(keepWorkingOutcome(receipt)).toEqual(outcome)
})

test('a record counts failures once each, and progress only when something has changed', () => {
  let record = keepWorkingStateOf(null)
  const after = (status: string, time: string, fingerprint?: string) => {
    record = applyKeepWorkingOutcome(record, keepWorkingOutcome({ status })!, at(time), {
      fingerprint,
      steeringItems: [],
    })
    return [record.noProgressCount, record.failStreak, record.pausedReason]
  }
  expect(after('failed', '10:00')).toEqual([1, 1, null])
  expect(after('failed', '10:00')).toEqual([1, 1, null])
  expect(after('needs_user', '10:15')).toEqual([1, 0, 'needs_user'])
  expect(after('operated', '10:30', 'a')).toEqual([0, 0, null])
  expect(after('failed', '10:45')).toEqual([1, 1, null])
  expect(after('operated', '11:00', 'a')).toEqual([2, 0, null])
  expect(record.lastOutcomeKey).toBe('no_progress:no_useful_change:a')
})

test.each<[string, number, object, string]>([
  ['10:24', 3, {}, 'the last 3 runs failed, so the next try waits 30 minutes'],
  ['10:25', 3, {}, 'ready for the next run'],
  ['10:01', 2, {}, 'ready for the next run'],
  // The clock was ahead when they failed.
  ['09:30', 3, {}, 'ready for the next run'],
  ['13:54', 9, {}, 'the last 9 runs failed, so the next try waits 240 minutes'],
  ['10:01', 0, { keepWorking: remembered({ ...idle, noProgressCount: 9 }) }, 'ready for the next run'],
  ['10:01', 3, { steeringItems: ['new'] }, 'ready for the next run'],
  ['10:01', 3, { steeringItems: ['new'], budgetHold }, 'the books are torn'],
  ['10:01', 0, { keepWorking: remembered({ pausedReason: 'lunch' }) }, 'trying again after: lunch'],
])('a check at %s, after %i failures up to 10:00, with %j', (time, failStreak, more, reason) => {
  const keepWorking = remembered({ failStreak, lastOutcomeAt: at('10:00') })
  const facts = { ...ready, keepWorking, intervalMinutes: 15, now: Date.parse(at(time)), ...more }
  expect(decideKeepWorkingTick(facts).reason).toBe(reason)
})

test.each<[object, string, string]>([
  [{ effectiveKind: 'progress' }, 'start', 'useful change, next piece of work'],
  [{ steeringItems: ['new', 'old'] }, 'start', 'person steering'],
  [{ steeringItems: [] }, 'hold', 'next scheduled check decides'],
  [{ steeringItems: ['new'], budgetHold }, 'hold', 'the books are torn'],
  [{ keepWorking: remembered({ pausedReason: 'lunch' }) }, 'hold', 'lunch'],
  [{ effectiveKind: 'progress', on: false }, 'off', 'switch is off'],
])('a run closes with %j', (more, action, reason) => {
  const facts = {
    ...ready,
    keepWorking: remembered(),
    effectiveKind: null,
    steeringAtStart: ['old'],
    ...more,
  }
  expect(decideKeepWorkingNextRun(facts)).toMatchObject({ action, reason })
})

test('only unticked lines are requests, however they are spaced', () => {
  const items = steeringItemsFromContent(
    '- [ ] a  b\r\n  -[ ]a b\n- [x] c\n- [  ] d\n- [ ]\n* [ ] e\n- [ ]  ',
  )
  expect(items).toEqual([items[0], items[0], 'da39a3ee5e6b4b0d'])
})

test('evidence is the state of the member’s own tasks, or of those that the run names', () => {
  const own = { display_id: 'TRQ-1', status: 'open', metadata: { assigned_to: 'Ada' } }
  const other = { display_id: 'TRQ-2', status: 'open', claimed_by: 'bo' }
  const digest = (tasks: unknown, selectedTarget = '') =>
    taskEvidenceDigest(tasks, { member: 'ada', selectedTarget })
  expect(digest([{ ...other, status: 'done' }, { ...own, version: 9, notes: 'again' }, null])).toBe(
    digest([own]),
  )
  expect(digest([{ ...own, result: { file: 'a.md' } }])).not.toBe(digest([own]))
  expect(digest([own, other], 'finish trq-2')).toBe(digest([other], 'TRQ-2'))
  expect(digest([own, other], 'TRQ-7')).toBe(digest('no list'))

  const fingerprint = (receipt: object) => usefulWorkFingerprint({ receipt, taskDigest: 'd' })
  expect(fingerprint({ next_step: 'Weed', summary: 'So much!' })).toBe(
    fingerprint({ selected_target: 'weed' }),
  )
  expect(fingerprint({ next_step: 'Weed' })).not.toBe(fingerprint({ next_step: 'Water' }))
})
