/** Follows one launch from its first lines to its first page. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isPidAlive } from '../../base/process/processIdentity'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { MARKER_FILENAME, runBootComplete, runBootStart } from './bootMarker'
import { type BootTiming, createBootTiming } from './bootTiming'

export interface BootNeeds {
  /** The folder with the telemetry log, which every copy under this home folder shares. */
  dataFolder: string
  version: string
  dev: boolean
  rawEmitBootTelemetry: LogTelemetry
  logTelemetry: LogTelemetry
}

export interface Boot extends Pick<BootTiming, 'afterFirstPaint' | 'markSince'> {
  /** To be called whenever a window's first page has loaded. The first call completes the start. */
  pageLoaded: () => void
}

/** Writes everything before it returns, so that whatever crashes next leaves a trace. */
export function beginBoot({ dataFolder, version, dev, rawEmitBootTelemetry, logTelemetry }: BootNeeds): Boot {
  const markerFile = join(dataFolder, MARKER_FILENAME)
  const startedAt = Date.now()
  const timing = createBootTiming({ startedAt, uptimeMs: process.uptime() * 1000 })
  const launch = {
    writeMarker: (marker: object) => writeJson(markerFile, marker),
    version,
    pid: process.pid,
    dev,
  }

  runBootStart({
    ...launch,
    readMarker: () => timing.noteMarker(readJson(markerFile), version),
    emitTelemetry: rawEmitBootTelemetry,
    now: startedAt,
    isPidAlive,
  })

  let completed = false
  return {
    afterFirstPaint: timing.afterFirstPaint,
    markSince: timing.markSince,
    pageLoaded() {
      if (completed) return
      completed = true
      runBootComplete({
        ...launch,
        emitTelemetry: logTelemetry,
        now: Date.now(),
        startedAt,
        marks: timing.marks,
      })
      timing.markFirstPaint()
    },
  }
}

/** A marker that can't be read or written tells nothing. It must not stop the start. */
function readJson(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}

function writeJson(file: string, value: object) {
  try {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(value))
  } catch {}
}
