/**
 * No state of Divuved 99 is stored: every reader replays the whole log. The rules tolerate lines that come twice or out
 * of order, so that all devices agree once they have the same lines.
 */
import type { Divuved99Totals } from '../../../types'
import { MINUTE_MS } from '../../base/durations'
import { localDayKey } from '../../base/text/localDay'
import type { SessionPlan } from './lengths'
import type { EndRecord, HealthRecord, LogRecord } from './records'

/** A longer pause ends its session. */
const MAX_PAUSE_MS = 30 * MINUTE_MS

export interface Session extends SessionPlan {
  id: string
  startedAt: number
  pauses: { from: number; until?: number }[]
  end?: { at: number; record: EndRecord }
}

export type EndedSession = Required<Session>

export interface Timing {
  /** When the current pause began. */
  pausedAt: number | undefined
  plannedEndAt: number
  remainingMs: number
}

export interface ReplayState {
  now: number
  sessions: Session[]
  current: (Session & Timing) | null
  /** Sessions whose end this replay has concluded, as the log has none. */
  completed: EndedSession[]
  today: Divuved99Totals
  healthDays: Map<string, HealthRecord>
  health: HealthRecord | null
}

export function sessionState(records: readonly LogRecord[], now: number): ReplayState {
  const byId = new Map<string, Session>()
  const unended = new Set<Session>()
  const healthDays = new Map<string, HealthRecord>()
  const inOrder = records.map(record => ({ record, at: Date.parse(record.at) })).sort((a, b) => a.at - b.at)

  for (const { record, at } of inOrder) {
    if (record.type === 'health_day') {
      healthDays.set(record.date, record)
      continue
    }
    const session = byId.get(record.id)
    if (record.type === 'start') {
      if (session || [...unended].some(other => !inferredEnd(other, at))) continue
      const started = {
        id: record.id,
        kind: record.kind,
        minutes: record.planned_min,
        startedAt: at,
        pauses: [],
      }
      byId.set(record.id, started)
      unended.add(started)
    } else if (session && record.type === 'end') {
      applyEnd(session, record, at)
      if (session.end) unended.delete(session)
    } else if (session) applyPause(session, record.type === 'pause', at)
  }

  for (const session of unended) session.end = inferredEnd(session, now)
  const sessions = [...byId.values()]
  const current = [...unended].find(({ end }) => !end)
  return {
    now,
    sessions,
    current: current ? { ...current, ...sessionTiming(current, now) } : null,
    completed: [...unended].filter(hasEnded),
    today: dayTotals(sessions, now),
    healthDays,
    health: healthDays.get(localDayKey(now)) ?? null,
  }
}

export const hasEnded = (session: Session): session is EndedSession => session.end !== undefined

/** Counts completed sessions, on the day on which they ended. */
export function dayTotals(sessions: readonly Session[], time: number): Divuved99Totals {
  const [from, until] = [new Date(time).setHours(0, 0, 0, 0), new Date(time).setHours(24, 0, 0, 0)]
  const totals = { focus: 0, meditate: 0, minutes: 0 }
  for (const { kind, minutes, end } of sessions.filter(isDone)) {
    if (end.at < from || end.at >= until) continue
    totals[kind]++
    totals.minutes += minutes
  }
  return totals
}

export function lastDone(sessions: readonly Session[]): SessionPlan | null {
  const [last] = sessions.filter(isDone).sort((a, b) => b.end.at - a.end.at)
  return last ? { kind: last.kind, minutes: last.minutes } : null
}

const isDone = (session: Session): session is EndedSession => session.end?.record.status === 'done'

function applyPause(session: Session, isPause: boolean, at: number): void {
  if (session.end || inferredEnd(session, at)) return
  const open = session.pauses.find(({ until }) => until === undefined)
  if (isPause && !open) session.pauses.push({ from: at })
  if (!isPause && open) open.until = at
}

/** Lines come oldest first. The first valid end counts, unless it was only concluded and a reported one follows. */
function applyEnd(session: Session, record: EndRecord, at: number): void {
  const { pausedAt, plannedEndAt } = sessionTiming(session, at)
  const hasRunOut = pausedAt === undefined && at >= plannedEndAt
  if (hasRunOut !== (record.status === 'done')) return
  if (!session.end || (session.end.record.inferred && !record.inferred)) session.end = { at, record }
}

function inferredEnd(session: Session, time: number): Session['end'] {
  const { pausedAt, plannedEndAt } = sessionTiming(session, time)
  if (pausedAt === undefined ? time < plannedEndAt : time - pausedAt <= MAX_PAUSE_MS) return undefined
  const at = pausedAt ?? plannedEndAt
  const status = pausedAt === undefined ? 'done' : 'partial'
  const iso = new Date(at).toISOString()
  return { at, record: { v: 1, type: 'end', id: session.id, status, at: iso, source: 'mac', inferred: true } }
}

function sessionTiming({ startedAt, minutes, pauses }: Session, time: number): Timing {
  let plannedEndAt = startedAt + minutes * MINUTE_MS
  let pausedAt: number | undefined
  for (const { from, until = Infinity } of pauses) {
    if (from > time) break
    plannedEndAt += Math.min(until, time) - from
    if (until > time) pausedAt = from
  }
  return { pausedAt, plannedEndAt, remainingMs: Math.max(0, plannedEndAt - time) }
}
