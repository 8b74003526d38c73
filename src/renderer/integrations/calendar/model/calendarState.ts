import type { Bridge } from '../../../../../bridge/page'
import type { RepeatScope } from '../../../../lib/integrations/calendar/calendarRecurrence'
import type { CalendarEventDetail, CalendarSnapshot, CareerXpSnapshot } from '../../../../types'
import type { CalendarPrompt } from './chatPrompts'
import type { GridMode } from './days'
import type { EventForm, LocalTimes } from './eventForm'

/** A change of the selected event that waits for the person's word. */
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
  /** While it is closed it keeps what the next one begins with. */
  form: EventForm
  /** Tells one opening of the form from the next. Absent while it is closed. */
  formOpening?: number
  selectedKey?: string
  /** Of the selected event. */
  detail?: CalendarEventDetail
  eventChoice?: EventChoice
  /** What is under way, each kind once at a time. */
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
  /** Of the person who is signed in. */
  ownAddress: string
  calendarChatPrompt: (...prompt: CalendarPrompt) => Promise<unknown>
  now?: () => Date
}
