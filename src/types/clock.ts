import type { Outcome } from './result'

export interface ClockState {
  version: 1
  alarms: ClockAlarm[]
  timers: ClockTimer[]
  pomodoro: ClockPomodoro | null
}

export interface ClockAlarm {
  id: string
  label: string
  deadlineMs: number
  /** Where it was set. It is shown in that zone wherever the computer is now. */
  timeZone: string
  status: 'scheduled' | 'fired' | 'missed'
}

export type ClockRun =
  | { status: 'running' | 'finished' | 'missed'; deadlineMs: number; remainingMs: null }
  | { status: 'paused'; deadlineMs: null; remainingMs: number }

export type ClockTimer = ClockRun & { id: string; label: string; durationMs: number }

export type ClockPomodoro = ClockRun & {
  phase: 'focus' | 'break'
  round: number
  focusMinutes: number
  breakMinutes: number
}

export type ClockRunAction = 'pause' | 'resume' | 'remove'

export type ClockRequest =
  | { op: 'read' }
  | { op: 'set-alarm'; time: string; date?: string; label?: string }
  | { op: 'remove-alarm'; id: string }
  | { op: 'start-timer'; seconds: number; label?: string }
  | { op: 'control-timer'; id: string; action: ClockRunAction }
  | { op: 'start-pomodoro'; focusMinutes: number; breakMinutes: number }
  | { op: 'control-pomodoro'; action: ClockRunAction | 'next' }

export type ClockResult = Outcome<{ state: ClockState }>

export type ClockTransport = (request: ClockRequest) => Promise<ClockResult>
