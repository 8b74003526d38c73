/**
 * Reads the calendar: first from the disk, then live, then again for a slow Calendar.app. A good result stays shown.
 */
import type { StoreApi } from 'zustand/vanilla'
import {
  type CalendarWindow,
  GOOGLE_CALENDAR,
  mergeDesktopCalendarEvents,
  WIDEST_WINDOW,
} from '../../../../lib/integrations/calendar/desktopCalendarShape'
import { CALENDAR_UNREACHED } from '../../../../lib/integrations/failureTexts'
import type { CalendarSnapshot } from '../../../../types'
import { plainErrorText } from '../../../ui/plainErrorText'
import type { CalendarNeeds, CalendarState } from './calendarState'

const FIRST_WINDOW: CalendarWindow = { pastDays: 7, days: 21 }
const NOT_LOADED = 'Could not load your calendar. Check your connection and try again.'

export function createCalendarLoads(state: StoreApi<CalendarState>, { bridge, onBehalf }: CalendarNeeds) {
  let widest = FIRST_WINDOW
  let latest = 0
  const shown = () => state.getState().snapshot

  function show(answer: CalendarSnapshot): CalendarSnapshot {
    const whole = withLastGoogleEvents(answer, shown())
    // Being disconnected is no failure: the account's events disappear with it.
    const isDisconnected = googleOf(answer)?.status === 'not_connected'
    if (whole.ok || isDisconnected || !shown()?.ok) state.setState({ snapshot: whole })
    return whole
  }

  async function read(window: CalendarWindow, isLatest: () => boolean): Promise<void> {
    const ask = (how = {}) => bridge.getCalendarSnapshot({ ...window, ...how, ...onBehalf })
    // Failures of the other two reads are ignored, as the live one reports the problem.
    const saved = shown() ? undefined : await ask({ cacheOnly: true }).catch(() => undefined)
    if (saved?.ok && !shown()) state.setState({ snapshot: saved })

    const live = await ask()
    if (!isLatest()) {
      if (live.ok && !shown()?.ok) state.setState({ snapshot: live, error: '' })
      return
    }
    let answer = show(live)
    const withApple = live.applePending && (await ask({ waitForApple: true }).catch(() => undefined))
    if (!isLatest()) return
    if (withApple) answer = show(withApple)
    if (answer.error && (answer.partial || !answer.ok))
      state.setState({ error: plainErrorText(answer.error, NOT_LOADED) })
    if (answer.ok) widest = window
  }

  return {
    covers(wanted: CalendarWindow): boolean {
      const { days, pastDays } = widened(widest, wanted)
      return days === widest.days && pastDays === widest.pastDays
    },

    async loadCalendarWindow(wanted: CalendarWindow): Promise<void> {
      const attempt = ++latest
      const isLatest = () => attempt === latest
      state.setState({ isLoading: true, error: '' })
      await read(widened(widest, wanted), isLatest).catch(failure => {
        if (!shown()) state.setState({ error: plainErrorText(failure, NOT_LOADED) })
      })
      if (isLatest()) state.setState({ isLoading: false })
    },
  }
}

const googleOf = ({ sources }: CalendarSnapshot) => sources?.find(({ id }) => id === GOOGLE_CALENDAR)

const widened = (one: CalendarWindow, other: CalendarWindow): CalendarWindow => ({
  days: Math.min(WIDEST_WINDOW.days, Math.max(one.days, other.days)),
  pastDays: Math.min(WIDEST_WINDOW.pastDays, Math.max(one.pastDays, other.pastDays)),
})

/**
 * An answer with only Apple's calendar counts as good. But after a connection failure, Google's events must not
 * disappear, and a day without them must not look free.
 */
function withLastGoogleEvents(
  answer: CalendarSnapshot,
  shown: CalendarSnapshot | undefined,
): CalendarSnapshot {
  const google = googleOf(answer)
  const last = shown?.events.filter(({ source }) => source === GOOGLE_CALENDAR) ?? []
  const isUnreached = google?.status === 'error' && !google.code
  if (!answer.ok || !isUnreached) return answer
  const events = mergeDesktopCalendarEvents([last, answer.events], Number.POSITIVE_INFINITY)
  // The person can only repair an expired sign-in.
  const error = /sign in/i.test(google.detail) ? google.detail : CALENDAR_UNREACHED
  return { ...answer, events, partial: true, error }
}
