import { allPainted, isPainted, shownText, textOf } from '../frame/screen.page.js'
import { all, bodyText, need, one } from '../frame/steps.page.js'
import { openLifeApp, soon } from './openApp.page.js'

/** An event in the backend's calendar this week. One guest has accepted, and one hasn't answered. */
const SEEDED_EVENT = {
  title: 'Irrigation review',
  accepted: { address: 'ben@example.com', name: 'ben' },
  awaited: { address: 'cleo@example.com' },
}
const TRACE_EVERY_MS = 2000

export async function tryCalendar() {
  const week = await openWeek()
  await soon(() => {
    const text = calendarText()
    return !/Checking calendars/i.test(text) && /synced|showing recent events|not connected/i.test(text)
  }, 20_000)
  const calendarConnected = /synced|showing recent events/i.test(calendarText())
  need(await soon(seededBlock), 'seeded event did not render as a data-calendar-block', {
    calendarBodyExcerpt: calendarText().slice(0, 1200),
  }).click()
  return {
    calendarConnected,
    ...week,
    calendarEventBlockFound: true,
    ...(await readGuests()),
    ...(await openMonth()),
    calendarBodyExcerpt: calendarText().slice(0, 1200),
  }
}

/** The chat beside the calendar has only a composer: its engine is chosen in the settings. */
export async function tryDeskChat() {
  need(!one('[data-desk-chat]'), 'desk chat panel mounted before the chrome toggle was clicked')
  const toggle = await soon(() => allPainted('[data-chrome-chat-toggle]')[0], 10_000)
  need(toggle, 'chrome chat toggle missing on the calendar view').click()
  const panel = need(
    await soon(() => allPainted('[data-desk-chat="calendar"]')[0], 10_000),
    'desk chat panel did not mount from the chrome toggle',
  )
  need(
    allPainted('[data-engine-select]', panel).length === 0,
    'desk chat header still shows engine select chrome',
  )
  const engineOptionValues = all('[data-engine-option]', panel).map(({ dataset }) => dataset.engineOption)
  const options = { engineOptionCount: engineOptionValues.length, engineOptionValues }
  need(engineOptionValues.length === 0, 'desk chat still lists engine options', options)
  need(one('textarea', panel), 'desk chat composer textarea missing after chrome toggle')
  need(
    !all('button', panel).some(button =>
      /Plan my day|Find me focus time|Triage my inbox/.test(textOf(button)),
    ),
    'desk chat still shows leftover command suggestion chips',
  )
  return {
    deskChatClosedByDefault: true,
    deskChatMounted: true,
    engineSelectFound: false,
    ...options,
    deskComposerFound: true,
    deskSuggestionChipFound: false,
  }
}

async function openWeek() {
  const calendarTrace = [snapshot('before-click')]
  /** @param {string} tag */
  const endingIn = tag => ({ calendarTrace: [...calendarTrace, snapshot(tag)] })
  need(await openLifeApp('calendar'), 'no path to the Calendar app')
  need(await soon(calendarView), 'Calendar view did not mount', endingIn('mount-timeout'))

  const tracing = setInterval(() => calendarTrace.push(snapshot('poll')), TRACE_EVERY_MS)
  await soon(() => dayColumnCount() === 7, 20_000)
  clearInterval(tracing)
  const calendarWeekDayColCount = dayColumnCount()
  need(calendarWeekDayColCount === 7, 'calendar week grid did not render 7 day columns', {
    calendarWeekDayColCount,
    ...endingIn('grid-timeout'),
  })
  const calendarMode = calendarView()?.dataset.calendarMode
  need(calendarMode === 'week', 'calendar default mode is not week', { calendarMode })
  return { calendarMode, calendarWeekDayColCount }
}

async function readGuests() {
  const { accepted, awaited } = SEEDED_EVENT
  const guests = () => one('[data-calendar-rsvp]')
  const isShown = await soon(() => isPainted(guests()) && textOf(guests()).includes(accepted.name))
  const rsvpRowText = textOf(guests())
  need(isShown, 'RSVP guest chips did not render after selecting the seeded Google event', {
    rsvpRowPresent: guests() !== null,
    rsvpRowText,
    actionBarExcerpt: calendarText().slice(0, 400),
  })

  const chips = all('[data-calendar-rsvp] [title*="@"]')
  /** @param {{ address: string }} guest */
  const chipText = ({ address }) => textOf(chips.find(({ title }) => title === address))
  const seen = {
    rsvpChipCount: chips.length,
    rsvpAcceptedGlyphFound: chipText(accepted).includes('✓'),
    rsvpAwaitingGlyphFound: chipText(awaited).includes('○'),
  }
  need(
    seen.rsvpAcceptedGlyphFound && seen.rsvpAwaitingGlyphFound,
    'RSVP guest chips incomplete (need 2+ chips with accepted + awaiting glyphs)',
    { ...seen, rsvpRowText },
  )
  return seen
}

async function openMonth() {
  need(one('[data-calendar-view-switch="month"]'), 'month view switch missing from calendar toolbar').click()
  const cellCount = () => all('[data-calendar-cell]').length
  const hasGrid = await soon(() => cellCount() >= 28, 10_000)
  const calendarMonthCellCount = cellCount()
  need(hasGrid, 'month grid did not render 28+ day cells', { calendarMonthCellCount })
  need(await soon(seededBlock, 10_000), 'seeded event chip missing from month grid', {
    calendarMonthCellCount,
    monthBodyExcerpt: calendarText().slice(0, 1200),
  })
  return { calendarMonthCellCount, calendarMonthEventChipFound: true }
}

/** Reports what the window showed if the calendar didn't appear. @param {string} tag */
const snapshot = tag => ({
  tag,
  calRoot: calendarView() !== null,
  dayColsVisible: dayColumnCount(),
  activeNav: one('.sidebar-row-active [data-sidebar-nav]')?.dataset.sidebarNav ?? '',
  mainText: bodyText().slice(0, 120),
})

const calendarView = () => one('[data-calendar-view="true"]')
const calendarText = () => shownText(calendarView())
const dayColumnCount = () => allPainted('[data-calendar-day-col]').length
const seededBlock = () =>
  allPainted('[data-calendar-block]').find(block => textOf(block).includes(SEEDED_EVENT.title))
