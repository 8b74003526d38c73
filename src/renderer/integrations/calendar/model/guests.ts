import type { CalendarEvent, CalendarEventDetail } from '../../../../types'

/** Whether this is the person's own address for the event. */
export const isOwnAddress = (address: string, event: CalendarEvent, signedInAs: string): boolean =>
  address.toLowerCase() === (event.accountEmail || signedInAs).toLowerCase()

/** The guests to inform of a cancellation; undefined if the event certainly has none. */
export function guestsToTell(
  event: CalendarEvent,
  detail: CalendarEventDetail | undefined,
  signedInAs: string,
): string[] | undefined {
  const known = [...(detail?.attendees?.map(({ email }) => email) ?? []), ...(event.attendees ?? [])]
  const others = [...new Set(known)].filter(address => !isOwnAddress(address, event, signedInAs))
  const isUnknown = event.attendeeCount === undefined && !event.attendees && !detail?.ok
  return isUnknown || others.length > 0 || detail?.attendeeTotal || event.attendeeCount ? others : undefined
}
