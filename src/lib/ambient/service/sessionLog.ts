import type { LogTelemetry } from '../../telemetry/logTelemetry'

const PRIVATE_FIELDS = ['ms', 'ok', 'words', 'wakeToAnswerMs', 'answerMs', 'code']

/** Logs no text of a private session, not even an event's name: a local model's errors can repeat its prompt. */
export const sessionLog =
  (log: LogTelemetry, isPrivate: boolean): LogTelemetry =>
  (kind, fields = {}) => {
    if (!isPrivate) return log(kind, fields)
    const harmless = Object.entries(fields).filter(
      ([name, value]) =>
        PRIVATE_FIELDS.includes(name) && (typeof value === 'boolean' || Number.isFinite(value)),
    )
    log(kind.startsWith('mind_') ? kind : 'mind_ambient', Object.fromEntries(harmless))
  }
