import type { CalendarEvent, CalendarEventDetail } from '../../../../types'

/** The address under which the person has the event. */
export const isOwnAddress = (address: string, event: CalendarEvent, signedInAs: string): boolean =>
  address.toLowerCase() === (event.accountEmail || signedInAs).toLowerCase()

/** Who should hear that the event is off; undefined when it is known to have no guests. */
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
