import type { TelemetryFields } from '../../lib/telemetry/logTelemetry'
import { choice, count, flag } from './shaping'

const dispatchKinds = [
  'review',
  'resume',
  'continue',
  'finish',
  'unblock',
  'digest',
  'plan',
  'log',
  'model_suggested',
  'mission',
  'free_text',
  'unknown',
] as const
const dispatchSources = ['tap', 'key', 'text'] as const

/** The events of the home stage, each with its fields in the log. */
export const homeStageEvents = new Map<unknown, (sent: Record<string, unknown>) => TelemetryFields>([
  ['orb_parked', () => ({ ok: true })],
  ['orb_parked_opened', ({ waitedMs }) => ({ ok: true, waitedMs: count(waitedMs, null) })],
  [
    'orb_dispatch',
    ({ dispatchKind, source, inFlight }) => ({
      dispatchKind: choice(dispatchKinds, dispatchKind, 'unknown'),
      source: choice(dispatchSources, source, 'unknown'),
      inFlight: count(inFlight, 0),
    }),
  ],
  ['orb_duplicate_blocked', () => ({})],
  [
    'orb_turn_result',
    ({ ok, durationSeconds }) => ({ ok: flag(ok), durationSeconds: count(durationSeconds, 0) }),
  ],
])
