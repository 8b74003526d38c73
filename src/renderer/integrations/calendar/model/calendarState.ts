import type { Bridge } from '../../../../../bridge/page'
import type { RepeatScope } from '../../../../lib/integrations/calendar/calendarRecurrence'
import type { CalendarEventDetail, CalendarSnapshot, CareerXpSnapshot } from '../../../../types'
import type { CalendarPrompt } from './chatPrompts'
import type { GridMode } from './days'
import type { EventForm, LocalTimes } from './eventForm'

/** A change of the selected event that the person must confirm. */
export interface EventChoice extends LocalTimes {
  kind: 'reschedule' | 'cancel'
  scope: RepeatScope
}

export type Work = 'create' | 'change' | 'reply' | 'connect'

export interface CalendarState {
  mode: GridMode
  focus: Date
  snapshot?: CalendarSnapshot
  isLoading: boolean
  career?: CareerXpSnapshot
  /** While the form is closed, these are the next one's first values. */
  form: EventForm
  /** Differs each time the form opens. Undefined while it is closed. */
  formOpening?: number
  selectedKey?: string
  /** The selected event's details. */
  detail?: CalendarEventDetail
  eventChoice?: EventChoice
  /** Running operations, each kind once at a time. */
  working: readonly Work[]
  error: string
  notice: string
}

export interface CalendarNeeds {
  bridge: Pick<
    Bridge,
    | 'getCalendarSnapshot'
    | 'createCalendarEvent'
    | 'getCalendarEventDetail'
    | 'respondCalendarEvent'
    | 'changeCalendarEvent'
    | 'getCareerXpSnapshot'
    | 'openExternal'
    | 'googleAccounts'
    | 'startIntegration'
  >
  onBehalf: { projectId: string; businessId: string }
  /** The signed-in person's address. */
  ownAddress: string
  calendarChatPrompt: (...prompt: CalendarPrompt) => Promise<unknown>
  now?: () => Date
}
