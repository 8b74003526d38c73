import type { VoiceTelemetrySummary } from '../../../types'
import { type Fields, numberOf, textOf } from '../../base/json/fields'
import { isTime, isVoiceTelemetryError, VOICE_TELEMETRY_SCHEMA } from './record'

const RECENT_ERRORS = 12

export function summarizeVoiceTelemetry(
  events: Fields[],
): Omit<VoiceTelemetrySummary, 'ok' | 'path' | 'last'> {
  const errors = events.filter(isVoiceTelemetryError)
  const outermost = (direction: 1 | -1) =>
    events.reduce<Fields | undefined>(
      (known, event) => (!known || direction * (Number(event.ts) - Number(known.ts)) > 0 ? event : known),
      undefined,
    )
  function countBy(member: string, otherwise = ''): Record<string, number> {
    const counts = new Map<string, number>()
    for (const event of events) {
      const name = textOf(event[member]) || otherwise
      if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
    }
    return Object.fromEntries(counts)
  }
  return {
    schema: VOICE_TELEMETRY_SCHEMA,
    total: events.length,
    errors: errors.length,
    firstEventAt: textOf(outermost(-1)?.at) || null,
    lastEventAt: textOf(outermost(1)?.at) || null,
    byKind: countBy('kind', 'unknown'),
    bySeverity: countBy('severity', 'unknown'),
    byCode: countBy('code'),
    byEventType: countBy('eventType'),
    recentErrors: errors
      .slice(-RECENT_ERRORS)
      .reverse()
      .map(event => ({
        at: textOf(event.at) || (isTime(event.ts) ? new Date(event.ts).toISOString() : null),
        kind: textOf(event.kind) || 'voice_error',
        eventType: textOf(event.eventType) || null,
        code: textOf(event.code) || null,
        message: textOf(event.message) || null,
        recoveryKind: textOf(event.recoveryKind) || null,
        source: textOf(event.source) || null,
        line: numberOf(event.__line),
      })),
  }
}
