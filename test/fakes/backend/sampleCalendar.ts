/** A gardener's weeks around today, as Google lists them: every occurrence of a repeating event by itself. */
import { addDays, atMinute, dayKey, weeksShown } from '../../../src/renderer/integrations/calendar/model/days'

export interface GoogleEvent {
  id: string
  summary: string
  start: { dateTime?: string; date?: string }
  end: { dateTime?: string; date?: string }
  location?: string
  description?: string
  attendees?: { email: string; responseStatus: string }[]
}

export function sampleCalendar(email: string, now = new Date()): GoogleEvent[] {
  const monday = weeksShown(now, 'week')[0]![0]!
  const guests = () => [
    { email, responseStatus: 'needsAction' },
    { email: 'ben@example.com', responseStatus: 'accepted' },
    { email: 'cleo@example.com', responseStatus: 'needsAction' },
    { email: 'dev@example.com', responseStatus: 'tentative' },
  ]
  /** The day counts from this week's Monday. */
  const timed = (day: number, from: number, to: number, summary: string, more = {}): GoogleEvent => ({
    id: summary.toLowerCase().replace(/\W/g, ''),
    summary,
    start: { dateTime: atMinute(addDays(monday, day), from * 60).toISOString() },
    end: { dateTime: atMinute(addDays(monday, day), to * 60).toISOString() },
    ...more,
  })
  const wholeDays = (from: number, to: number, summary: string): GoogleEvent => ({
    ...timed(from, 0, 0, summary),
    start: { date: dayKey(addDays(monday, from)) },
    end: { date: dayKey(addDays(monday, to + 1)) },
  })
  const rounds = [-14, -7, 0, 7, 14, 21]
    .flatMap(week => [week, week + 2, week + 4])
    .map(day => timed(day, 8.5, 9, 'Morning round'))
    .map(event => ({ ...event, id: `${event.id}_${event.start.dateTime!.replace(/[-:]|\.000/g, '')}` }))

  return [
    ...rounds,
    timed(0, 10, 11.5, 'Plan the spring beds', { location: 'Shed', attendees: guests().slice(0, 2) }),
    timed(0, 14, 15, 'Call the nursery'),
    timed(1, 9.5, 12, 'Prune the apple trees', { location: 'Orchard' }),
    timed(1, 13, 14, 'Lunch with Cleo', { location: 'Corner café' }),
    timed(2, 11, 12.5, 'Irrigation review', {
      location: 'Greenhouse',
      description: 'Why is the bean bed watered twice? Bring the sensor log.',
      attendees: guests(),
    }),
    timed(2, 12, 13, 'Compost delivery'),
    timed(2, 15.5, 17, 'Sow tomatoes'),
    wholeDays(3, 4, 'Seed fair'),
    timed(3, 10, 11, 'Talk on soil life', { location: 'Hall B' }),
    timed(3, 14, 16, 'Seed swap', { attendees: guests() }),
    timed(4, 15, 16, 'Weekly review'),
    timed(5, 9, 12, 'Farmers’ market', { location: 'Town square' }),
    timed(6, 16, 17.5, 'Walk the hedges'),
    timed(-4, 13, 15, 'Mend the fence'),
    timed(8, 10, 11, 'Order potatoes'),
    timed(10, 18, 20, 'Allotment meeting', { attendees: guests() }),
    wholeDays(15, 15, 'Last frost expected'),
  ]
}
