/**
 * The application's log, on this computer only: one JSON object per line for what happened and how long it took.
 * Callers log counts, durations and short codes, never tokens, prompts or file contents.
 */
import type { QueueFileOperation } from '../base/files/fileQueue'
import type { LogTelemetry } from './logTelemetry'
import { createTelemetryBuffer, type TelemetryBuffer } from './telemetryBuffer'

export interface TelemetryLogNeeds {
  filePath: string
  queueFileOperation: QueueFileOperation
  /** Marks every line of a copy that an agent or a self-test started. */
  agentRun: boolean
  now?: () => number
}

export interface TelemetryLog {
  logTelemetry: LogTelemetry
  /** For events after which the process may end: the line is in the file when the call returns. */
  rawEmitBootTelemetry: LogTelemetry
  telemetryWriter: TelemetryBuffer
}

export function createTelemetryLog({
  filePath,
  queueFileOperation,
  agentRun,
  now = Date.now,
}: TelemetryLogNeeds): TelemetryLog {
  const telemetryWriter = createTelemetryBuffer({ filePath, queueFileOperation })
  const mark = agentRun ? { agentRun } : {}

  const logTelemetry: LogTelemetry = (kind, fields) => {
    try {
      telemetryWriter.push(`${JSON.stringify({ ts: now(), kind, ...fields, ...mark })}\n`)
    } catch {
      // A value that JSON can't represent must not stop the work.
    }
  }

  return {
    logTelemetry,
    rawEmitBootTelemetry(kind, fields) {
      logTelemetry(kind, fields)
      telemetryWriter.flushSync()
    },
    telemetryWriter,
  }
}
