/** Logs what only a page can measure. Each line is built here, field by field, from numbers and fixed words. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { isRecord } from '../../lib/base/json/json'
import type { PageMessage } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { VIEW_NAMES } from '../../lib/windows/viewNames'
import { homeStageEvents } from './homeStageEvents'
import { teamChatStartupFields } from './teamChatStartup'

const LONGEST_FRAME_MS = 60_000

export interface TelemetrySinksNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  logTelemetry: LogTelemetry
}

export function telemetrySinksFeature({ bridge, isTrustedSender, logTelemetry }: TelemetrySinksNeeds): void {
  /** The time from a keystroke until the screen shows it. */
  bridge.handle('recordInputLatency', sample => {
    const { firstFrameMs, frameGapMs } = sample ?? {}
    if (!isFrameTime(firstFrameMs) || !isFrameTime(frameGapMs)) return false
    logTelemetry('input_latency', { firstFrameMs, frameGapMs, totalMs: firstFrameMs + frameGapMs })
    return true
  })

  bridge.handle('recordDovuvuruParkedTelemetry', payload => {
    const { kind, ...sent } = payload ?? {}
    const fieldsOf = homeStageEvents.get(kind)
    if (!fieldsOf) return refuse('invalid_kind')
    logTelemetry(kind, fieldsOf(sent))
    return { ok: true }
  })

  bridge.handle('reportViewError', (payload, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    if (!isViewError(payload)) return refuse('invalid_payload')
    logTelemetry('view_error', { ...payload })
    return { ok: true }
  })

  bridge.handle('recordTeamChatStartupTelemetry', (payload, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    const sent: unknown = payload ?? {}
    if (!isRecord(sent)) return refuse('invalid_payload')
    logTelemetry('team_chat_startup', teamChatStartupFields(sent))
    return { ok: true }
  })
}

const isFrameTime = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= LONGEST_FRAME_MS

const fieldsOfViewError: Record<string, (value: unknown) => boolean> = {
  view: value => (VIEW_NAMES as readonly unknown[]).includes(value),
  count: value => value === 1,
  cause: value => value === 'load' || value === 'render',
}

/** Requires exactly these fields, which are logged. */
const isViewError = (payload: unknown): boolean =>
  isRecord(payload) &&
  'view' in payload &&
  'count' in payload &&
  Object.entries(payload).every(
    ([key, value]) => Object.hasOwn(fieldsOfViewError, key) && fieldsOfViewError[key]!(value),
  )
