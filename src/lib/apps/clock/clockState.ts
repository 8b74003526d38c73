/** The clock's state, and how time changes it. Pure, so pages can use it too. */
import type { ClockAlarm, ClockPomodoro, ClockRun, ClockState } from '../../../types'
import { DAY_MS, MINUTE_MS } from '../../base/durations'

export const LONGEST_RUN_MS = DAY_MS
export const MAX_ITEMS = 64
export const MAX_LABEL = 80
export const MAX_FOCUS_MINUTES = 180
export const MAX_BREAK_MINUTES = 60
/** An end noticed this late was missed during a sleep, or skipped by the wall clock. */
const MISSED_AFTER_MS = 30_000

/** A refusal whose message is for the person. */
export class ClockInputError extends Error {}

export interface ClockNotice {
  title: string
  body: string
}

type Item = ClockAlarm | ClockRun

const PHASE_NOTICES = {
  focus: { title: 'Focus time is up', body: 'Ready for a break.' },
  break: { title: 'Break time is up', body: 'Ready for another round.' },
}

export const emptyClock = (): ClockState => ({ version: 1, alarms: [], timers: [], pomodoro: null })

export const isActive = (item: Item): boolean => item.status === 'paused' || pendingDeadline(item) !== null

export const phaseMs = ({ phase, focusMinutes, breakMinutes }: Omit<ClockPomodoro, keyof ClockRun>): number =>
  (phase === 'focus' ? focusMinutes : breakMinutes) * MINUTE_MS

export function nextDeadline({ alarms, timers, pomodoro }: ClockState): number | null {
  const deadlines = [...alarms, ...timers, pomodoro].flatMap(item => (item && pendingDeadline(item)) ?? [])
  return deadlines.length > 0 ? Math.min(...deadlines) : null
}

/** Ends what is due. Otherwise returns the same object, so that nothing is written. */
export function advanceClock(state: ClockState, now: number, allMissed = false) {
  const notices: ClockNotice[] = []
  if ((nextDeadline(state) ?? Infinity) > now) return { state, notices }

  function endIfDue<Due extends Item>(item: Due, status: Due['status'], notice: ClockNotice): Due {
    const lateMs = now - (pendingDeadline(item) ?? Infinity)
    if (lateMs < 0) return item
    if (allMissed || lateMs >= MISSED_AFTER_MS) return { ...item, status: 'missed' }
    notices.push(notice)
    return { ...item, status }
  }

  const { alarms, timers, pomodoro } = state
  const advanced: ClockState = {
    ...state,
    alarms: alarms.map(alarm => endIfDue(alarm, 'fired', { title: alarm.label, body: 'Your alarm is due.' })),
    timers: timers.map(timer =>
      endIfDue(timer, 'finished', { title: timer.label, body: 'Your timer is finished.' }),
    ),
    pomodoro: pomodoro && endIfDue(pomodoro, 'finished', PHASE_NOTICES[pomodoro.phase]),
  }
  return { state: advanced, notices }
}

const pendingDeadline = ({ status, deadlineMs }: Item) =>
  status === 'scheduled' || status === 'running' ? deadlineMs : null
