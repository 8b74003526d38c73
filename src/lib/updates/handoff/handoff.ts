/**
 * Bridges the time between the quit for an update and the next start, with a note on disk and a notice on the screen.
 */

import { MINUTE_MS } from '../../base/durations'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { clearHandoff, type HandoffNote, readHandoff, writeHandoff } from './note'
import { closeUpdatingNotice, type NoticeNeeds, showUpdatingNotice } from './notice'

/** After a longer time, a start tells nothing about the duration of the update. */
const RELAUNCH_HORIZON_MS = 30 * MINUTE_MS

export interface HandoffNeeds extends NoticeNeeds {
  folder: string
  version: string
  logTelemetry: LogTelemetry
}

/** None of these can fail. */
export interface Handoff {
  begin(toVersion: string | null): void
  abandon(): void
  /** Called at the next start, in whichever version. */
  finish(): void
}

export function createHandoff(needs: HandoffNeeds): Handoff {
  const { folder, version, machine, logTelemetry } = needs

  function takeDown(): HandoffNote | null {
    const note = readHandoff(folder)
    if (!note) return null
    void closeUpdatingNotice(note.noticePid, machine)
    clearHandoff(folder)
    return note
  }

  return {
    begin(toVersion) {
      const noticePid = showUpdatingNotice(needs)
      writeHandoff(folder, { ts: Date.now(), fromVersion: version, toVersion, noticePid, reopens: 0 })
    },
    abandon: takeDown,
    finish() {
      const note = takeDown()
      if (!note) return
      const gapMs = Math.max(0, Date.now() - note.ts)
      if (gapMs <= RELAUNCH_HORIZON_MS)
        logTelemetry('update_relaunched', { ok: note.fromVersion !== version, gapMs, reopens: note.reopens })
    },
  }
}
