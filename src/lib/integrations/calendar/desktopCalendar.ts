/** The person's Google and Apple calendars as one. Every operation runs inside the Google session guard; none rejects. */
import type { CalendarCreateEventResult } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { recordOf, textOf } from '../../base/json/fields'
import { type AppleCalendarNeeds, createAppleCalendar } from './appleCalendar'
import { type CalendarSnapshotNeeds, createCalendarSnapshots } from './calendarSnapshot'
import { APPLE_CALENDAR, GOOGLE_CALENDAR } from './desktopCalendarShape'
import { createGoogleCalendar } from './googleCalendar'
import { checkNewEvent } from './newEvent'
import { readFreshCalendar } from './savedCalendar'

export type DesktopCalendar = ReturnType<typeof createDesktopCalendar>

export function createDesktopCalendar(needs: CalendarSnapshotNeeds & AppleCalendarNeeds) {
  const google = createGoogleCalendar(needs)
  const apple = createAppleCalendar(needs)
  const loadDesktopCalendarSnapshot = createCalendarSnapshots(needs, google, apple)

  return {
    loadDesktopCalendarSnapshot,
    loadDesktopCalendarEventDetail: google.loadDesktopCalendarEventDetail,
    respondDesktopCalendarEvent: google.respondDesktopCalendarEvent,
    changeDesktopCalendarEvent: google.changeDesktopCalendarEvent,
    readFreshCursorCalendarCache: (days?: number) =>
      readFreshCalendar(needs.caches.googleCalendarCache, days),

    createDesktopCalendarEvent(payload: object): Promise<CalendarCreateEventResult> {
      const request = recordOf(payload)
      const businessId = textOf(request.businessId)
      return answerOrRefuse(
        async () => {
          const { provider, event: wanted } = checkNewEvent(request)
          if (provider !== APPLE_CALENDAR && provider !== GOOGLE_CALENDAR)
            return refuse(`Unsupported calendar provider: ${provider}.`)
          const event = await (provider === APPLE_CALENDAR
            ? apple.createAppleCalendarEvent(wanted)
            : google.createGoogleCalendarEvent(wanted, businessId))
          return { ok: true, event, snapshot: await loadDesktopCalendarSnapshot({ businessId }) }
        },
        request.provider === APPLE_CALENDAR
          ? 'Failed to create Apple Calendar event.'
          : 'Failed to create Calendar event.',
      )
    },
  }
}
