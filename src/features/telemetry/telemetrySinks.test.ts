import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { telemetrySinksFeature } from './telemetrySinks'

const stages = { 'workspace-config': null, 'active-project-threads': null, 'roster-ready': null }

test.each<[string, string, unknown, unknown, (object | undefined)?]>([
  [
    'a slow key',
    'recordInputLatency',
    { firstFrameMs: 16.7, frameGapMs: 60_000 },
    true,
    { kind: 'input_latency', firstFrameMs: 16.7, frameGapMs: 60_000, totalMs: 60_016.7 },
  ],
  ['half a sample', 'recordInputLatency', { firstFrameMs: 16.7 }, false],
  ['a time as text', 'recordInputLatency', { firstFrameMs: '16', frameGapMs: 1 }, false],
  [
    'a suggestion, with words and numbers of the page’s own',
    'recordDovuvuruParkedTelemetry',
    { kind: 'orb_dispatch', dispatchKind: 'a secret', source: 'tap', inFlight: 2.5, note: 'a secret' },
    { ok: true },
    { kind: 'orb_dispatch', dispatchKind: 'unknown', source: 'tap', inFlight: 3 },
  ],
  [
    'another kind of line',
    'recordDovuvuruParkedTelemetry',
    { kind: 'boot_start' },
    { ok: false, error: 'invalid_kind' },
  ],
  [
    'a view that stopped',
    'reportViewError',
    { view: 'chat', count: 1, cause: 'render' },
    { ok: true },
    { kind: 'view_error', view: 'chat', count: 1, cause: 'render' },
  ],
  [
    'a view by its title',
    'reportViewError',
    { view: 'My plans', count: 1 },
    { ok: false, error: 'invalid_payload' },
  ],
  [
    'a view with a message',
    'reportViewError',
    { view: 'chat', count: 1, message: 'a secret' },
    { ok: false, error: 'invalid_payload' },
  ],
  [
    'a start of the team chat',
    'recordTeamChatStartupTelemetry',
    { ok: true, stageMs: { 'first-paint': 812.4, own: 1 }, failedStage: 'own', rosterOutcome: 'retried' },
    { ok: true },
    {
      kind: 'team_chat_startup',
      ok: true,
      totalMs: null,
      stageMs: { ...stages, 'first-paint': 812 },
      failedStage: null,
      threadCount: null,
      rosterCount: null,
      cacheHits: 0,
      feedTruncated: false,
      viewMounted: false,
      visibilityState: null,
      rosterRequested: false,
      rosterAttempts: 0,
      rosterOutcome: 'retried',
      snapshotTimedOut: false,
    },
  ],
])('%s', async (_, member, payload, answer, line) => {
  const { bridge, tarquen } = fakeBridge()
  const lines: object[] = []
  const logTelemetry: LogTelemetry = (kind, fields) => void lines.push({ kind, ...fields })
  telemetrySinksFeature({ bridge, isTrustedSender: () => true, logTelemetry })
  const call = tarquen[member as keyof typeof tarquen] as (payload: unknown) => Promise<unknown>
  expect(await call(payload)).toEqual(answer)
  expect(lines).toEqual(line ? [line] : [])
})
