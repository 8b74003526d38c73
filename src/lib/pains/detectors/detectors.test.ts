import { expect, test } from 'vitest'
import { daysAgo, logsOf, NOON, rows, sweptAt } from '../../../../test/support/painLogs'
import type { Sources } from '../finder/sources'
import { checkRow } from '../gateSweep/gateRows'

const ts = daysAgo(0.1)
const boot = (start: number, ...durations: number[]) => [
  { ts: start, kind: 'boot_start' },
  ...durations.map(durationMs => ({ ts: start + durationMs, kind: 'boot_complete', durationMs })),
]
const turn = (requestId: string, kind: string, fields = {}) => ({
  ts,
  kind: `turn_${kind}`,
  requestId,
  ...fields,
})
const stop = { source: 'abort', status: 'interrupted', error: 'Stopped by user' }
const lags = [
  ...rows(1, 'main_loop_idle_gap', { maxLagMs: 60_000 }),
  ...rows(1, 'main_loop_lag', { ts: daysAgo(1), maxLagMs: 20_000 }),
  ...rows(1, 'main_loop_lag', { ts: daysAgo(1), maxLagMs: 2000 }),
  ...rows(1, 'main_stall_profile', { ts: daysAgo(1), maxLagMs: 20_000, frames: 'parse <= load | other' }),
]
const noise = (at: number, figures: object) => ({
  at: new Date(at).toISOString(),
  status: 'scored',
  scoreKind: 'noise',
  noise: figures,
})
const run = (outcome: string, reason_class?: string) => ({ atMs: ts, member: 'ada', outcome, reason_class })
const recheck = (at: number, ...green: string[]) => {
  const results = green.map(name => ({ file: `scripts/test-${name}.js`, status: 'ok', tail: '' }))
  return checkRow(['scripts/test-a.js', 'scripts/test-b.js'], { total: 1, ok: 1, results }, 'abc', at)
}

test.each<[string, Partial<Sources>, object[]]>([
  [
    'inbox: a stale answer hurts half as much, and what a stand-in refused counts nowhere',
    {
      telemetry: [
        ...rows(37, 'inbox_snapshot', { ok: true, durationMs: 80 }),
        ...rows(2, 'inbox_snapshot', { ok: false, agentRun: true, error: 'socket hang up, timeout' }),
        ...rows(1, 'inbox_snapshot', { ok: true, error: 'ECONNRESET ann@example.com' }),
        ...rows(5, 'inbox_snapshot', { ok: false, agentRun: true, error: 'Not in the fake' }),
      ],
    },
    [
      {
        id: 'inbox.connection_reset',
        score: 5,
        impact: { value: 0.667 },
        evidence: {
          activeDays: ['2026-03-10: 3'],
          examples: ['socket hang up, timeout x2', 'ECONNRESET <email> x1'],
        },
        guard: { value: { snapshots: 40, ok: 37, okRate: 0.925, p90OkMs: 80 } },
      },
    ],
  ],
  [
    'boot: a window that opens an hour later is no slow launch',
    { telemetry: [...boot(daysAgo(3), 900, 3_600_000), ...boot(daysAgo(2), 800), ...boot(ts, 40_000)] },
    [{ id: 'boot.slow', score: 5, impact: { value: 0.301 }, evidence: { boots: 3, repeatCompletions: 1 } }],
  ],
  [
    'boot: one that never finished',
    { telemetry: boot(ts) },
    [{ impact: { value: 0.6 }, lastSeen: null, active: false, evidence: { neverFinished: 1 } }],
  ],
  [
    'main loop: a gap across a sleep is no freeze',
    { telemetry: lags, sleepWindows: { from: 0, windows: [{ sleepAt: ts - 55_000, wakeAt: ts - 500 }] } },
    [
      {
        impact: { value: 0.5 },
        evidence: { stallsOverBudget: 1, sleepTaggedStalls: 1, topFrames: ['parse x1'] },
      },
    ],
  ],
  [
    'main loop: without a sleep log it counts',
    { telemetry: lags },
    [{ evidence: { stallsOverBudget: 2, sleepEvidence: 'unavailable, nothing excluded' } }],
  ],
  [
    'team chat: a failure without a time',
    {
      telemetry: [
        ...rows(3, 'team_chat_startup', { ok: true, totalMs: 5000, viewMounted: true }),
        ...rows(1, 'team_chat_startup', { ok: false, totalMs: null, failedStage: 'roster-ready' }),
      ],
    },
    [{ id: 'teamchat.slow_startup', score: 11, evidence: { failedStages: ['roster-ready x1'] } }],
  ],
  [
    'turns: each request fails once, for its most telling reason; stops and agents do not',
    {
      telemetry: [
        turn('stopped', 'receipt', stop),
        turn('stopped', 'end', { ok: false, aborted: true }),
        turn('both', 'receipt', stop),
        turn('both', 'end', { error: 'broke' }),
        turn('late', 'end', { ok: false }),
        turn('late', 'receipt', { status: 'failed', expectation: { detail: 'HTTP 401' } }),
        turn('late', 'receipt', { status: 'failed', error: 'HTTP 403' }),
        turn('cut', 'receipt', { status: 'interrupted', error: 'Turn interrupted before completion.' }),
        turn('agent', 'end', { ok: false, agentRun: true }),
      ],
    },
    [
      { id: 'turns.engine_error', evidence: { turns: 4, classes: ['engine_auth x1', 'other x1'] } },
      { id: 'turns.interrupted', owner: 'chat-experience-lead', evidence: { failedTurns: 1 } },
    ],
  ],
  [
    'steps that fail',
    {
      telemetry: [
        ...rows(1, 'acp_phase', { ok: true }),
        ...rows(1, 'acp_phase', { ok: false, phase: 'configure_model' }),
        ...rows(1, 'browser_open_tab', { ok: false }),
        ...rows(1, 'browser_tab_closed', { ok: false }),
        ...rows(4, 'updater_state', { error: 'Disabled in development' }),
        ...rows(1, 'updater_state', { error: 'offline' }),
        ...rows(5, 'acp_registry_cache_load_failed', { error: 'ENOENT: no such file, open x' }),
      ],
    },
    [
      { id: 'browser.actions_fail', score: 31, evidence: { kinds: ['browser_open_tab x1'] } },
      { id: 'updater.errors', score: 15, evidence: { checks: 1 } },
      { id: 'acp.phase_failed', score: 13, evidence: { combos: ['configure_model/failed x1'] } },
      { id: 'acp.registry_cache_missing', score: 2, evidence: { examples: ['ENOENT: no such file x5'] } },
    ],
  ],
  [
    'one recent view incident comes before a higher score',
    {
      telemetry: [
        ...rows(9, 'browser_navigate', { ok: false }),
        ...rows(1, 'renderer_gone', { appVersion: '1.2.3' }),
      ],
    },
    [
      {
        title: 'Restore the desktop workspace after a freeze or crash',
        score: 2,
        evidence: { types: ['workspace crash x1'], versions: ['1.2.3 x1'] },
      },
      { id: 'browser.actions_fail' },
    ],
  ],
  [
    'listener: the newest score that is not in the future',
    {
      progress: [
        noise(daysAgo(30), { noiseShare: 0.5 }),
        noise(daysAgo(9), { noiseShare: 0.25, noiseLines: 0, kept: 40, realSpeechKept: 0.85 }),
        noise(daysAgo(-1), { noiseShare: 0 }),
      ],
    },
    [
      {
        evidence: { noiseLines: 10, first: 0.5 },
        guard: { rule: 'WARNING: real speech kept is below 90 percent' },
        proofNeeds: expect.stringContaining('Ann'),
      },
    ],
  ],
  [
    'team runs: a tie goes to the class that sorts first',
    { teamRuns: [run('stalled', 'timeout'), run('failed', 'not_logged_in'), run('landed')] },
    [{ owner: 'devin-engine-owner', guard: { value: { runs: 3, landed: 1 } } }],
  ],
  [
    'gates: removing a red test does not fix it',
    {
      gates: [
        sweptAt(daysAgo(3), { gone: 'fail', mended: 'fail', 'voice-orb': 'fail' }),
        sweptAt(ts, { mended: 'ok', 'voice-orb': 'timeout' }),
      ],
    },
    [
      {
        id: 'gate.gone',
        owner: 'health-sentinel',
        score: 10,
        active: true,
        evidence: { status: 'missing', tail: 'fail' },
      },
      { id: 'gate.voice-orb', owner: 'dozadur-irerod', evidence: { status: 'timeout', redSweeps: 2 } },
    ],
  ],
  [
    'gates: only a check after the sweep overrules it',
    {
      gates: [sweptAt(ts, { a: 'fail', b: 'fail' })],
      gateChecks: [recheck(ts - 1, 'b'), recheck(ts + 1, 'a')],
    },
    [{ title: 'A test that was red left the sweep: scripts/test-b.js' }],
  ],
  ['rows outside the window', { telemetry: [...boot(daysAgo(7)), ...boot(NOON + 1)] }, []],
])('%s', async (_, sources, pains) => {
  expect(await logsOf(sources).judge.analyzeAt(NOON)).toMatchObject(pains)
})
