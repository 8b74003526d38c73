/** The part of a replay that windows get. */
import type { Divuved99Day, Divuved99State } from '../../../types'
import { localDayKey } from '../../base/text/localDay'
import { dayTotals, lastDone, type ReplayState } from './replay'

export function shownState({ now, today, health, sessions, current }: ReplayState): Divuved99State {
  const state = { now, today, health, last: lastDone(sessions) }
  if (!current) return { ...state, current }
  const { id, kind, minutes, remainingMs, pausedAt } = current
  return { ...state, current: { id, kind, minutes, remainingMs, paused: pausedAt !== undefined } }
}

/** Counted from noon, so that a change of the clocks neither skips a day nor repeats one. */
export function weekTotals({ now, sessions, healthDays }: ReplayState): Divuved99Day[] {
  const today = new Date(now)
  return [6, 5, 4, 3, 2, 1, 0].map(daysAgo => {
    const noon = new Date(today.getFullYear(), today.getMonth(), today.getDate() - daysAgo, 12).getTime()
    const date = localDayKey(noon)
    const health = healthDays.get(date)
    return { date, ...dayTotals(sessions, noon), ...(health && { health }) }
  })
}
