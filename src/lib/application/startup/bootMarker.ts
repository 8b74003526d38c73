/**
 * A launch that dies during start-up can't tell anybody. So each launch leaves a marker before the heavy part begins
 * and completes it when its first page has loaded; an unfinished marker without its process is reported by the next
 * launch. Every copy under one home folder shares the marker.
 */

import { DAY_MS } from '../../base/durations'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { type BootMarks, numericMarks } from './bootTiming'

export const MARKER_FILENAME = 'boot-in-progress.json'
export const STALE_MARKER_MS = 7 * DAY_MS

export interface BootMarker {
  version: string
  ts: number
  pid: number
  status: 'in_progress' | 'completed'
  durationMs?: number
  /** A development build may be ended at any moment. That is no crash. */
  dev: boolean
}

export interface BootStep {
  writeMarker: (marker: BootMarker) => void
  emitTelemetry: LogTelemetry
  version: string
  now: number
  pid: number
  dev: boolean
}

export interface BootStart extends BootStep {
  /** Whatever the marker file holds. */
  readMarker: () => unknown
  isPidAlive: (pid: number) => boolean
}

export function runBootStart(start: BootStart): { crashDetected: boolean } {
  const { writeMarker, emitTelemetry, version, now, pid, dev } = start
  const crash = evaluatePriorMarker({ marker: start.readMarker(), now, isPidAlive: start.isPidAlive })
  if (crash) emitTelemetry('boot_crash_detected', { ...crash })
  writeMarker({ version, ts: now, pid, status: 'in_progress', dev })
  emitTelemetry('boot_start', { version, ...(dev && { dev }) })
  return { crashDetected: crash !== null }
}

export interface BootComplete extends BootStep {
  startedAt: number
  marks: BootMarks
}

export function runBootComplete(complete: BootComplete): { durationMs: number } {
  const { writeMarker, emitTelemetry, version, now, pid, dev, marks } = complete
  const durationMs = Math.max(0, now - complete.startedAt)
  writeMarker({ version, ts: now, pid, status: 'completed', durationMs, dev })
  emitTelemetry('boot_complete', { version, durationMs, ...numericMarks(marks), ...(dev && { dev }) })
  return { durationMs }
}

export interface PriorMarker {
  marker: unknown
  now: number
  isPidAlive: (pid: number) => boolean
}

/** The launch that left the marker, if it died during start-up. */
export function evaluatePriorMarker({
  marker,
  now,
  isPidAlive,
}: PriorMarker): { version: string; agoMs: number } | null {
  if (typeof marker !== 'object' || marker === null) return null
  const { status, dev, ts, pid, version } = marker as { [Field in keyof BootMarker]?: unknown }
  if (status === 'completed' || dev === true || typeof ts !== 'number') return null
  const agoMs = now - ts
  if (!(agoMs >= 0 && agoMs <= STALE_MARKER_MS)) return null
  // Another copy that is starting right now.
  if (typeof pid === 'number' && isPidAlive(pid)) return null
  return { version: typeof version === 'string' && version ? version : 'unknown', agoMs }
}
