/** Applies a window's request to the clock. The request may hold anything. */
import type { ClockAlarm, ClockPomodoro, ClockRun, ClockState, ClockTimer } from '../../../types'
import { renewTimeZone } from '../../application/timeZone'
import { MINUTE_MS } from '../../base/durations'
import { type Fields, recordOf } from '../../base/json/fields'
import { nextAlarmAt } from './alarmTime'
import {
  ClockInputError,
  isActive,
  LONGEST_RUN_MS,
  MAX_BREAK_MINUTES,
  MAX_FOCUS_MINUTES,
  MAX_ITEMS,
  MAX_LABEL,
  phaseMs,
} from './clockState'

const GONE = 'This item is no longer in Clock.'

export function changeClock(
  state: ClockState,
  request: unknown,
  now: number,
  newId: () => string,
): ClockState {
  const { alarms, timers, pomodoro } = state
  const fields = recordOf(request)
  const { op, id, action } = fields
  switch (op) {
    case 'read':
      return state
    case 'set-alarm':
      return { ...state, alarms: addItem(alarms, newAlarm(newId(), fields, now)) }
    case 'remove-alarm':
      return { ...state, alarms: updateItem(alarms, id, () => null) }
    case 'start-timer':
      return { ...state, timers: addItem(timers, newTimer(newId(), fields, now)) }
    case 'control-timer':
      return { ...state, timers: updateItem(timers, id, timer => controlRun(timer, action, now)) }
    case 'start-pomodoro':
      if (pomodoro) throw new ClockInputError('Reset the current Pomodoro to start another.')
      return { ...state, pomodoro: newPomodoro(fields, now) }
    case 'control-pomodoro':
      return {
        ...state,
        pomodoro: action === 'next' ? nextPhase(pomodoro, now) : controlRun(pomodoro, action, now),
      }
    default:
      throw new ClockInputError('Choose a Clock action.')
  }
}

function newAlarm(id: string, { time, date, label }: Fields, now: number): ClockAlarm {
  // After travelling, an alarm would otherwise ring hours off.
  renewTimeZone()
  const deadlineMs = nextAlarmAt(time, date, now)
  // An undefined time zone would make the whole file invalid.
  const { timeZone = 'UTC' } = Intl.DateTimeFormat().resolvedOptions()
  const zone = timeZone === 'Etc/Unknown' ? 'UTC' : timeZone
  return { id, label: clockLabel(label, 'Alarm'), deadlineMs, timeZone: zone, status: 'scheduled' }
}

function newTimer(id: string, { seconds, label }: Fields, now: number): ClockTimer {
  const durationMs = wholeNumber(seconds, LONGEST_RUN_MS / 1000) * 1000
  return { id, label: clockLabel(label, 'Timer'), durationMs, ...runFor(durationMs, now) }
}

function newPomodoro(fields: Fields, now: number): ClockPomodoro {
  const focusMinutes = wholeNumber(fields.focusMinutes, MAX_FOCUS_MINUTES)
  const breakMinutes = wholeNumber(fields.breakMinutes, MAX_BREAK_MINUTES)
  return { phase: 'focus', round: 1, focusMinutes, breakMinutes, ...runFor(focusMinutes * MINUTE_MS, now) }
}

function nextPhase(ended: ClockPomodoro | null, now: number): ClockPomodoro {
  if (!ended || isActive(ended)) throw new ClockInputError('Finish the current phase first.')
  const next: ClockPomodoro =
    ended.phase === 'focus'
      ? { ...ended, phase: 'break' }
      : { ...ended, phase: 'focus', round: ended.round + 1 }
  return { ...next, ...runFor(phaseMs(next), now) }
}

const runFor = (durationMs: number, now: number) =>
  ({ status: 'running', deadlineMs: now + durationMs, remainingMs: null }) as const

function controlRun<Run extends ClockRun>(run: Run | null, action: unknown, now: number): Run | null {
  if (!run) throw new ClockInputError(GONE)
  if (action === 'remove') return null
  if (action === 'pause' && run.status === 'running') {
    // The deadline may have passed during a sleep, or be more than a day away once the wall clock was set back.
    const remainingMs = Math.min(Math.max(run.deadlineMs - now, 1), LONGEST_RUN_MS)
    return { ...run, status: 'paused', deadlineMs: null, remainingMs }
  }
  if (action === 'resume' && run.status === 'paused') return { ...run, ...runFor(run.remainingMs, now) }
  throw new ClockInputError(`This item cannot be ${action === 'pause' ? 'paused' : 'resumed'}.`)
}

/** Drops ended items if there are too many. */
function addItem<Item extends ClockAlarm | ClockTimer>(items: Item[], added: Item): Item[] {
  const active = items.filter(isActive)
  if (active.length >= MAX_ITEMS) throw new ClockInputError('Remove an active item before adding another.')
  return [added, ...active, ...items.filter(item => !isActive(item))].slice(0, MAX_ITEMS)
}

function updateItem<Item extends { id: string }>(
  items: Item[],
  id: unknown,
  change: (item: Item) => Item | null,
): Item[] {
  if (!items.some(item => item.id === id)) throw new ClockInputError(GONE)
  return items.flatMap(item => (item.id === id ? (change(item) ?? []) : item))
}

function clockLabel(label: unknown, otherwise: string): string {
  const text = label ?? ''
  if (typeof text !== 'string' || text.length > MAX_LABEL)
    throw new ClockInputError(`Use a name of ${MAX_LABEL} characters or fewer.`)
  return text.trim().replace(/\s+/g, ' ') || otherwise
}

function wholeNumber(value: unknown, max: number): number {
  if (typeof value !== 'number' || !Number.isInteger(value) || value < 1 || value > max)
    throw new ClockInputError(`Enter a whole number from 1 to ${max}.`)
  return value
}
