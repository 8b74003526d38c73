/** One event of the voice log: whatever a page sent, cleaned and bounded. */
import { type Fields, numberOf, recordOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'

export const VOICE_TELEMETRY_SCHEMA = 'tarquen.voice_telemetry.v1'

const FAILURE_WORD = /error|failed|failure|denied|blocked|timeout|unavailable/i

/** In the written order: the member, its cleaning, its longest length, and its other names in a payload. */
const OPTIONAL_MEMBERS = [
  ['eventType', compactToken, 160, 'type'],
  ['status', compactToken, 80],
  ['runtimeStatus', compactToken, 80],
  ['code', compactToken, 100, 'errorCode'],
  ['message', compactString, 360, 'errorMessage', 'error'],
  ['model', compactToken, 80],
  ['voice', compactToken, 80],
  ['activeProjectName', compactString, 120, 'project'],
  ['activeProjectPath', compactString, 260, 'projectPath'],
  ['recoveryKind', compactToken, 80],
  ['recoveryAction', compactToken, 80],
  ['microphoneStatus', compactToken, 80],
  ['toolName', compactToken, 120, 'itemName', 'name'],
  ['responseStatus', compactToken, 80],
] as const

export function compactVoiceTelemetryEvent(given: unknown, now = Date.now()): Fields {
  const payload = recordOf(given)
  const first = (...names: string[]) => names.map(name => payload[name]).find(Boolean)
  const optional: Fields = {}
  for (const [name, clean, bound, ...aliases] of OPTIONAL_MEMBERS) {
    const value = clean(first(name, ...aliases), bound)
    if (value) optional[name] = value
  }
  const ts = [payload.ts, payload.at].find(isTime) ?? now
  const kind = compactToken(first('kind', 'action'), 120) || 'voice_event'
  const severity = compactToken(payload.severity, 20).toLowerCase()
  const hasFailed = optional.message || optional.code || isVoiceTelemetryError({ kind, ...optional })
  return {
    schema: VOICE_TELEMETRY_SCHEMA,
    ts,
    at: new Date(ts).toISOString(),
    source: compactToken(first('source'), 80) || 'renderer',
    kind,
    severity: ['info', 'warn', 'error'].includes(severity) ? severity : hasFailed ? 'error' : 'info',
    ...optional,
    ...(typeof payload.connected === 'boolean' && { connected: payload.connected }),
    ...(numberOf(payload.durationMs) !== null && { durationMs: payload.durationMs }),
  }
}

export const isVoiceTelemetryError = ({ severity, kind, eventType, code }: Fields): boolean =>
  severity === 'error' || FAILURE_WORD.test([kind, eventType, code].join(' '))

export const isTime = (value: unknown): value is number =>
  typeof value === 'number' && value !== 0 && !Number.isNaN(new Date(value).getTime())

function compactString(value: unknown, bound: number): string {
  const text = value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? '')
  return lineStart(text, bound)
}

function compactToken(value: unknown, bound: number): string {
  return compactString(value, bound)
    .replace(/[^\w.:-]+/g, '_')
    .replace(/^_+|_+$/g, '')
}
