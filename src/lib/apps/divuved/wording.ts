/** Texts for sessions and health numbers, the same in the window, the menu bar and the journal. */
import type { Divuved99Health, Divuved99Totals } from '../../../types'
import type { SessionPlan } from './lengths'

export const KIND_TITLES = { focus: 'Focus', meditate: 'Meditate' } as const

export const sessionName = ({ kind, minutes }: SessionPlan): string => `${KIND_TITLES[kind]} ${minutes}`

export const formatTotals = ({ focus, meditate, minutes }: Divuved99Totals): string =>
  `${focus} focus, ${meditate} meditate, ${minutes} min`

/** Rounded up, so that 00:00 means the end. */
export function formatRemaining(remainingMs: number): string {
  const seconds = Math.ceil(remainingMs / 1000)
  return [Math.floor(seconds / 60), seconds % 60].map(part => String(part).padStart(2, '0')).join(':')
}

export function formatHealth(health: Divuved99Health | null | undefined, { isLong = false } = {}): string {
  const { sleep_min, steps, workout_min, mindful_min } = health ?? {}
  return [
    sleep_min !== undefined && `${isLong ? 'Sleep' : 'sleep'} ${formatSleep(sleep_min)}`,
    steps !== undefined && `${steps.toLocaleString('en-US')} steps`,
    isLong && workout_min !== undefined && `Workout ${workout_min} min`,
    isLong && mindful_min !== undefined && `Mindful ${mindful_min} min`,
  ]
    .filter(Boolean)
    .join(' · ')
}

function formatSleep(minutes: number): string {
  const whole = Math.round(minutes)
  return `${Math.floor(whole / 60)}h ${whole % 60}m`
}
