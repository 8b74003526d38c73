import type { MainBridge } from '../../../bridge/main'
import type { DesktopCalendar } from '../../lib/integrations/calendar/desktopCalendar'
import type { CareerXp } from '../../lib/integrations/career/careerXp'
import type { GoogleScoped } from './googleRequests'

export interface CalendarNeeds {
  bridge: MainBridge
  googleScoped: GoogleScoped
  calendar: DesktopCalendar
  career: CareerXp
}

/** Reading and creating also work without a sign-in, as Apple's calendar needs none. */
export function calendarFeature({ bridge, googleScoped, calendar, career }: CalendarNeeds) {
  const snapshot = googleScoped(calendar.loadDesktopCalendarSnapshot, { allowAnonymous: true })
  bridge.handle('getCalendarSnapshot', async (request, message) => ({
    events: [],
    ...(await snapshot(request, message)),
  }))
  bridge.handle(
    'createCalendarEvent',
    googleScoped(calendar.createDesktopCalendarEvent, { allowAnonymous: true, isWrite: true }),
  )
  bridge.handle('getCalendarEventDetail', googleScoped(calendar.loadDesktopCalendarEventDetail))
  bridge.handle('respondCalendarEvent', googleScoped(calendar.respondDesktopCalendarEvent, { isWrite: true }))
  bridge.handle('changeCalendarEvent', googleScoped(calendar.changeDesktopCalendarEvent, { isWrite: true }))
  bridge.handle('getCareerXpSnapshot', career.loadCareerXpCalendarSnapshot)
}
