/** Google lists each occurrence of a repeating event separately. Its id combines that of the series with the date. */
import { type Refusal, refuse } from '../../base/answers'

export type RepeatScope = 'occurrence' | 'series'

export const SERIES_CANNOT_MOVE = 'Moving a whole series is not supported. Open it in Google Calendar.'

const OCCURRENCE = /^([\w@.:-]+)_\d{8}(?:T\d{6}Z?)?$/

export const recurringSeriesId = (id: string): string => OCCURRENCE.exec(id)?.[1] ?? ''

export const isRecurringInstance = (id: string): boolean => recurringSeriesId(id) !== ''

/** The id that a change must use. */
export function resolveRecurrenceTarget({
  id,
  action,
  scope = 'occurrence',
}: {
  id: string
  action: string
  scope?: string
}): { ok: true; targetId: string } | (Refusal & { unsupported?: true; unsupportedScope?: true }) {
  if (scope === 'occurrence') return { ok: true, targetId: id }
  if (scope !== 'series') return refuse('Unknown repeat scope.')
  if (!isRecurringInstance(id)) return refuse('This event does not repeat.')
  // Moving a series means rewriting its repeat rule, which the backend can't do.
  if (action === 'reschedule')
    return { ...refuse(SERIES_CANNOT_MOVE), unsupported: true, unsupportedScope: true }
  return { ok: true, targetId: recurringSeriesId(id) }
}
