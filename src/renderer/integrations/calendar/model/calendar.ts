/** One open calendar, for one person and one project: its state and all its actions. */
import { createStore } from 'zustand/vanilla'
import {
  isRecurringInstance,
  SERIES_CANNOT_MOVE,
} from '../../../../lib/integrations/calendar/calendarRecurrence'
import {
  GOOGLE_CALENDAR,
  parseEventTime,
  systemTimeZone,
} from '../../../../lib/integrations/calendar/desktopCalendarShape'
import { EVENT_UNCONFIRMED } from '../../../../lib/integrations/failureTexts'
import type { CalendarEvent } from '../../../../types'
import { isOnline, OFFLINE } from '../../../ui/connectivity'
import { plainErrorText } from '../../../ui/plainErrorText'
import { startGoogleProductSignIn } from '../../startGoogleProductSignIn'
import { createCalendarLoads } from './calendarLoads'
import type { CalendarNeeds, CalendarState, EventChoice, Work } from './calendarState'
import {
  bookingPrompt,
  type CalendarPrompt,
  changePrompt,
  headsUpPrompt,
  prepPrompt,
  proposalPrompt,
} from './chatPrompts'
import { atMinute, dayKey, localDateTime, MINUTES_OF_DAY, nextWholeHour, weeksShown, windowFor } from './days'
import { chosenTarget, type EventForm, hourFrom, targetsOf, timesProblem, timestampsOf } from './eventForm'
import { eventKey } from './eventLayout'
import { guestsToTell } from './guests'
import { titleOf } from './labels'
import { parseQuickEventText } from './quickAdd'

const FAILED: Record<Work, string> = {
  create: 'Could not create the event. Check your connection and try again.',
  change: 'Could not change the event. Check your connection and try again.',
  reply: 'Could not update your RSVP.',
  connect: 'Could not connect Google. Check your connection and try again.',
}

const NOTHING_SELECTED = { selectedKey: undefined, detail: undefined, eventChoice: undefined }

export type Reply = 'accepted' | 'declined' | 'tentative'

export type Calendar = ReturnType<typeof createCalendar>

export function createCalendar(needs: CalendarNeeds) {
  const { bridge, onBehalf, ownAddress, now = () => new Date() } = needs
  const state = createStore<CalendarState>(() => ({
    mode: 'week',
    focus: now(),
    isLoading: true,
    form: { summary: '', target: '', location: '', description: '', start: '', end: '' },
    working: [],
    error: '',
    notice: '',
  }))
  const { getState: get, setState: set } = state
  let openings = 0
  const loads = createCalendarLoads(state, needs)

  const windowShown = () => windowFor(weeksShown(get().focus, get().mode).flat(), now())
  const reload = () => loads.loadCalendarWindow(windowShown())
  const addressOf = ({ id, accountId }: CalendarEvent) => ({ id, accountId, ...onBehalf })

  function askChat(prompt: CalendarPrompt): void {
    needs
      .calendarChatPrompt(...prompt)
      .catch(failure => set({ error: plainErrorText(failure, 'Could not ask the chat. Try again.') }))
  }

  /** Each kind runs once at a time, so that a second press does nothing. Errors go into the error line. */
  async function run(kind: Work, work: () => Promise<void>): Promise<void> {
    if (get().working.includes(kind)) return
    if (!isOnline()) return set({ error: OFFLINE })
    set({ working: [...get().working, kind], error: '', notice: '' })
    await work().catch(failure => set({ error: plainErrorText(failure, FAILED[kind]) }))
    set({ working: get().working.filter(other => other !== kind) })
  }

  function turnTo(page: Partial<Pick<CalendarState, 'focus' | 'mode'>>): void {
    // Noon stays on the same day in most other time zones.
    set({ ...page, ...(page.focus && { focus: atMinute(page.focus, MINUTES_OF_DAY / 2) }) })
    if (!loads.covers(windowShown())) void reload()
  }

  function openForm(fields: Partial<EventForm>): void {
    set({
      ...NOTHING_SELECTED,
      form: { ...get().form, ...fields },
      formOpening: ++openings,
      error: '',
      notice: '',
    })
  }

  const finishForm = () =>
    set({ form: { ...get().form, summary: '', description: '' }, formOpening: undefined })

  async function loadDetail(event: CalendarEvent): Promise<void> {
    const detail = await bridge
      .getCalendarEventDetail({ ...addressOf(event), provider: event.source })
      .catch(() => ({ ok: false }))
    if (get().selectedKey === eventKey(event)) set({ detail })
  }

  async function change(event: CalendarEvent, choice: EventChoice): Promise<void> {
    const action = choice.kind
    const problem = action === 'reschedule' && timesProblem(choice)
    if (problem) throw new Error(problem)
    const scope = isRecurringInstance(event.id) ? choice.scope : 'occurrence'
    const guests = guestsToTell(event, get().detail, ownAddress)
    const times = action === 'reschedule' ? timestampsOf(choice) : {}
    const request = { ...addressOf(event), action, summary: titleOf(event), ...times, scope }
    const answer = isLeftToChat(event, action)
      ? { ok: false, unsupported: true }
      : await bridge.changeCalendarEvent(request)
    if (answer.unsupportedScope) throw new Error(answer.error || SERIES_CANNOT_MOVE)
    if (!answer.ok && !answer.unsupported) throw new Error(answer.error)
    // The person may have selected another event meanwhile.
    if (get().selectedKey === eventKey(event)) set(answer.ok ? NOTHING_SELECTED : { eventChoice: undefined })
    if (!answer.ok) return askChat(changePrompt(event, request))
    const cancelled = scope === 'series' ? 'Series cancelled.' : 'Event cancelled.'
    set({ notice: action === 'cancel' ? cancelled : 'Event rescheduled.' })
    void reload()
    if (action === 'cancel' && guests) askChat(headsUpPrompt(event, guests))
  }

  function select(event?: CalendarEvent): void {
    set({ ...NOTHING_SELECTED, selectedKey: event && eventKey(event), formOpening: undefined })
    if (event && isGoogleEvent(event)) void loadDetail(event)
  }

  return {
    state,
    reload,
    turnTo,
    dismissMessages: () => set({ error: '', notice: '' }),
    closeSide: () => set({ ...NOTHING_SELECTED, formOpening: undefined }),

    /** Also reads the career points, which searches the disk. */
    async refresh(): Promise<void> {
      void reload()
      // Without the points, the calendar still works.
      const career = await bridge.getCareerXpSnapshot().catch(() => undefined)
      if (career?.ok) set({ career })
    },

    connectGoogleCalendar: () =>
      run('connect', async () => {
        const { ok, error } = await startGoogleProductSignIn(bridge, 'calendar', onBehalf)
        if (!ok) throw new Error(error)
        set({ notice: 'Finish connecting Google Calendar in your browser, then refresh.' })
      }),

    /** Without a `minute`: the next full hour today, or nine o'clock on another day. */
    newEventOn(day = get().focus, minute?: number): void {
      const isSoon = minute === undefined && dayKey(day) === dayKey(now())
      openForm(hourFrom(isSoon ? nextWholeHour(now()) : atMinute(day, minute ?? 9 * 60)))
    },

    /** Only fills the form, so that the person can check it before the event is created. */
    quickAdd(text: string): void {
      const understood = parseQuickEventText(text, now())
      openForm(understood)
      turnTo({ focus: new Date(understood.start) })
    },

    editForm: (fields: Partial<EventForm>) => set({ form: { ...get().form, ...fields } }),

    async createEventFromForm(): Promise<void> {
      const { form, formOpening, snapshot } = get()
      const target = chosenTarget(targetsOf(snapshot), form)
      const summary = form.summary.trim()
      if (!target || !summary || timesProblem(form)) return
      await run('create', async () => {
        const { ok, error, event } = await bridge.createCalendarEvent({
          summary,
          ...timestampsOf(form),
          provider: target.provider,
          accountId: target.accountId,
          timezone: systemTimeZone(),
          location: form.location,
          description: form.description,
          ...onBehalf,
        })
        if (error === EVENT_UNCONFIRMED) await reload()
        if (!ok) throw new Error(error)
        set({ notice: `Created ${event?.summary || summary}.` })
        if (get().formOpening === formOpening) finishForm()
        void reload()
      })
    },

    askChatToBookEvent(): void {
      const { form, snapshot } = get()
      if (!form.summary.trim()) set({ error: 'Add a title first.' })
      else {
        finishForm()
        askChat(bookingPrompt(form, chosenTarget(targetsOf(snapshot), form)?.name))
      }
    },

    /** A second press deselects the event. */
    toggleEvent: (event: CalendarEvent) => select(eventKey(event) === get().selectedKey ? undefined : event),

    /** All occurrences of an Apple series have the same id: this shows the nearest. */
    async showEvent(id: string): Promise<void> {
      const named = () => get().snapshot?.events.filter(event => event.id === id) ?? []
      if (named().length === 0) await reload()
      const distance = (event: CalendarEvent) => Math.abs(parseEventTime(event.start) - +now())
      const [event] = named().sort((one, other) => distance(one) - distance(other))
      if (!event) return
      select(event)
      turnTo({ focus: new Date(parseEventTime(event.start)) })
    },

    reply: (event: CalendarEvent, responseStatus: Reply) =>
      run('reply', async () => {
        const answer = await bridge.respondCalendarEvent({
          ...addressOf(event),
          provider: event.source,
          responseStatus,
        })
        if (!answer.ok) throw new Error(answer.error)
        await loadDetail(event)
      }),

    runCalendarEventAction(event: CalendarEvent, kind: 'open' | 'prep' | EventChoice['kind']): void {
      if (kind === 'open') {
        if (event.htmlLink) void bridge.openExternal(event.htmlLink)
      } else if (kind === 'prep') {
        askChat(prepPrompt(event))
      } else {
        const [start, end] = [
          localDateTime(parseEventTime(event.start)),
          localDateTime(parseEventTime(event.end)),
        ]
        set({ eventChoice: { kind, scope: 'occurrence', start, end } })
      }
    },

    setEventChoice: (eventChoice: EventChoice | undefined) => set({ eventChoice }),

    leaveTimeToChat(event: CalendarEvent): void {
      set({ eventChoice: undefined })
      askChat(proposalPrompt(event))
    },

    async confirmCalendarEventChange(event: CalendarEvent): Promise<void> {
      const { eventChoice, selectedKey } = get()
      if (eventChoice && selectedKey === eventKey(event))
        await run('change', () => change(event, eventChoice))
    },
  }
}

/** The backend changes only Google's events, and can't move all-day ones. */
export const isLeftToChat = (event: CalendarEvent, kind: EventChoice['kind']): boolean =>
  !isGoogleEvent(event) || (kind === 'reschedule' && Boolean(event.allDay))

/** Only for Google's events can guests be read and changes be made here. */
export const isGoogleEvent = ({ source, id }: CalendarEvent): boolean =>
  source === GOOGLE_CALENDAR && id !== ''
