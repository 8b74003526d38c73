import type { ClockAlarm, ClockRequest, ClockRun } from '../../../types'

export const STATUS_WORDS = {
  running: 'Running',
  paused: 'Paused',
  finished: 'Finished',
  missed: 'Missed',
  scheduled: 'Scheduled',
  fired: 'Fired',
}

export function remainingMs(run: ClockRun, now: number): number {
  if (run.status === 'paused') return run.remainingMs
  return run.status === 'running' ? Math.max(0, run.deadlineMs - now) : 0
}

/** Such as 5:09 or 1:05:09, rounded up. */
export function countdownText(ms: number): string {
  const seconds = Math.ceil(ms / 1000)
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  const parts = hours > 0 ? [hours, minutes, seconds % 60] : [minutes, seconds % 60]
  return parts.map((part, index) => String(part).padStart(index === 0 ? 1 : 2, '0')).join(':')
}

export const alarmTime = ({ deadlineMs, timeZone }: ClockAlarm): string =>
  new Date(deadlineMs).toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit', timeZone })

export const alarmDate = ({ deadlineMs, timeZone }: ClockAlarm): string =>
  new Date(deadlineMs).toLocaleDateString(undefined, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    timeZone,
  })

/** Recreates the alarm. Undefined for one that has gone off already. */
export function sameAlarm({ label, deadlineMs, status }: ClockAlarm): ClockRequest | undefined {
  // The Swedish date format is that of the inputs.
  const [date, time = ''] = new Date(deadlineMs).toLocaleString('sv').split(' ')
  return status === 'scheduled' ? { op: 'set-alarm', date, time: time.slice(0, 5), label } : undefined
}
