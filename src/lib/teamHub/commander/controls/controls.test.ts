import { expect, test } from 'vitest'
import type { TeamLoopPulse } from '../../../../types'
import { parseNameAfterPrefix, teamChatGreetingReply } from '../greetings'
import { teamInputRouteLabel } from '../routeLabel'
import {
  durationStatusReceipt,
  durationStopReceipt,
  type Heartbeat,
  loopSwitchReceipt,
  supervisorControlReceipt,
} from './loopReceipts'
import * as lines from './parseControl'
import * as scheduler from './schedulerReceipts'

test.each([
  ['Please next.', { decision: 'next', execute: false }],
  ['stop now!', { decision: 'stop', execute: false }],
  ['run next now', { execute: true, limit: 1, ticks: 1 }],
  ['next run one heartbeat', { execute: true, ticks: 1 }],
  ['run for 90 minutes', { minutes: 60, ticks: 0 }],
  ['run for an hour', { minutes: 60, ticks: 0 }],
  ['run for 0 minutes', { minutes: 1 }],
  ['start until I say stop', { infinite: true, minutes: 0 }],
  ['run three workers in parallel', { limit: 3, ticks: 1 }],
  ['run 9 independent goals', { limit: 3, ticks: 1 }],
  ['run two goals', { limit: 1, ticks: 2 }],
])('"%s" steers the loop', (text, control) => {
  expect(lines.parseSupervisorControlCommand(text)).toMatchObject(control)
})

test.each(['run the tests', 'next goal', 'stop the deploy', 'run for 5 minutes and fix it'])(
  '"%s" does not',
  text => {
    expect(lines.parseSupervisorControlCommand(text)).toBeUndefined()
  },
)

test.each([
  ['Approved always on install', ['isAlwaysOnInstallApproval']],
  ['always-on load now', ['isAlwaysOnLoadApproval']],
  ['cancel launchagent confirmed', ['isAlwaysOnUnloadApproval']],
  ['confirm stale workers cleanup', ['isAlwaysOnCleanupApproval']],
  ['always-on install', []],
  ['do not approve loop install', []],
])('"%s" is %j', (text, kinds) => {
  expect(Object.entries(lines).flatMap(([name, isFor]) => (isFor(text) ? name : []))).toEqual(kinds)
})

const agent = { ok: true, installed: true, loaded: true, receiptPath: '/p/nuvro/runs/a.json' }
const next = (heartbeat: Heartbeat) => supervisorControlReceipt(null, 'next', heartbeat)

test.each([
  [
    scheduler.alwaysOnStatusReceipt(
      { ...agent, intervalMinutes: 4, latestCadenceIntervalMinutes: 15 },
      undefined,
    ),
    /approve always-on unload, then.*Status receipt: nuvro\/runs\/a.json\..*Interval mismatch: scheduler 4, cadence 15\..* ask$/s,
  ],
  [
    scheduler.alwaysOnStatusReceipt({ ...agent, staleWorkerLaunchAgentCount: 1 }, undefined),
    /Stale workers: 1\..* ask$/s,
  ],
  [
    scheduler.alwaysOnStatusReceipt({ ok: true, installed: false }, { path: '/a b; c' }),
    /--project '\/a b; c' --install/,
  ],
  [scheduler.alwaysOnLoadReceipt({ ...agent, loaded: false }), /Load failed\..* stop$/s],
  [
    scheduler.alwaysOnUnloadReceipt({ ...agent, loaded: false }),
    /always-on unloaded.*Loaded: false\..* wait$/s,
  ],
  [
    scheduler.alwaysOnCleanupReceipt({ ...agent, removedStaleWorkerLaunchAgentCount: 1 }),
    /Found: 1\. Removed: 1\./,
  ],
  [
    durationStatusReceipt({ ok: true, found: true, cadenceReceiptPath: 'c', ticks: 2 }),
    /rolled up; 2 ticks.* next$/s,
  ],
  [
    durationStatusReceipt({ ok: true, found: true, cadenceReceiptPath: 'c' }, {
      lastTickAt: 'a',
      reason: 'Ran 3 min ago and could not do its work. The disk is full.',
      fixCommand: null,
      recentTicks: [{ ok: false }],
    } as TeamLoopPulse),
    /The disk is full\..*duration loop ended.* wait$/s,
  ],
  [loopSwitchReceipt({ ok: true, paused: true }), /Paused the loop: no new work starts.* wait$/s],
  [durationStopReceipt({ ok: false, error: 'no' }), /stop failed.*repair stop control: no/s],
  [supervisorControlReceipt(null, 'stop'), /stopping point selected.* stop$/s],
  [next({ ok: true, minutes: 1, ticks: 2, pid: 7 }), /started for 1 minute; 2 ticks planned; pid 7/],
  [next({ ok: true, infinite: true, pid: 7 }), /started until you say duration stop/],
  [
    next({ ok: true, mode: 'execute', executedCount: 2, actions: [{ title: 'A' }, { commandText: 'B\nC' }] }),
    /2 independent lanes; executed 2; lanes A; B;/,
  ],
  [next({ ok: true, mode: 'execute' }), /no lane started/],
  [next({ ok: true, mode: 'execute', paused: true }), /the loop is paused, so nothing ran/],
  [
    next({
      ok: true,
      mode: 'execute',
      failedActions: [{ missionId: 'm1', error: 'Mission tick failed: disk full' }],
    }),
    /could not do its work.*failed: disk full\. To stop that mission, run "nuvro mission stop m1"/s,
  ],
  [next({ ok: true, mode: 'dry-run', isBusy: true }), /already at work/],
  [next({ ok: true, selectedCount: 1 }), /proof is not ready yet/],
  [next({ ok: false, error: 'paused' }), /nothing started.*heartbeat check failed: paused/s],
])('a receipt says what its control did: %#', (receipt, form) => expect(receipt).toMatch(form))

test('the team chat knows who is there, and where a line is headed', () => {
  const team = [
    { slug: 'ana', name: 'Ana' },
    { slug: 'bo', name: 'Bo' },
  ]
  expect(teamChatGreetingReply(team, 'bo', 'roll call')).toBe(
    "You're talking to Bo. The team here is Ana and Bo.",
  )
  expect(teamChatGreetingReply([], null, 'hi')).toBe("Hi. I'm Nuvro.")
  expect(teamChatGreetingReply(team, 'nuvro', 'hi')).toBe("Hi. I'm Nuvro.")
  const calls = ['Please wake up Ana Lee, thanks!', 'wake up the team', 'do not wake up Ana', 'wake up']
  expect(calls.map(text => parseNameAfterPrefix(text, /wake up/))).toEqual([
    'Ana Lee',
    undefined,
    undefined,
    undefined,
  ])
  expect(
    ['reject it', 'goal: no bugs', 'too generic', 'ask Bo'].map(text =>
      teamInputRouteLabel(text, { activeMember: 'ana' }),
    ),
  ).toEqual([
    'Human decision -> your call',
    'New goal -> goal',
    'Taste correction -> proof review',
    'Team command -> member',
  ])
})
