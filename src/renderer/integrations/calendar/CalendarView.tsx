import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { useAppDeskChats } from '../../chat/desks'
import { engineThatReads, readLifeAppEngine } from '../../engines/lifeApps/lifeAppEngine'
import { useActiveProject, useWorkbench } from '../../frame'
import { useNoticeTarget } from '../../notifications/useNoticeTarget'
import { keptScreens } from '../keptScreens'
import { LifeAppFrame } from '../LifeAppFrame'
import { useKeptFresh } from '../useKeptFresh'
import { CalendarFoot } from './CalendarFoot'
import { CalendarMessages } from './CalendarMessages'
import { CalendarToolbar } from './CalendarToolbar'
import './calendar.css'
import { MINUTE_MS } from '../../../lib/base/durations'
import { CalendarGrid } from './grids/CalendarGrid'
import { type Calendar, createCalendar } from './model/calendar'
import type { CalendarNeeds } from './model/calendarState'
import { eventKey } from './model/eventLayout'
import { EventDetails } from './side/EventDetails'
import { NewEventForm } from './side/NewEventForm'

const REFRESH_MS = 2 * MINUTE_MS

const calendarsOf = keptScreens<Calendar>()

/** Each person and project has a separate calendar, so that nothing of another one stays on the screen. */
export function CalendarView() {
  const workbench = useWorkbench()
  const account = accountOf(workbench)
  const config = useStore(account.state, state => state.config)
  const { ask } = useAppDeskChats()
  const project = useActiveProject()
  const projectId = project?.id ?? ''
  const businessId = project?.businessId ?? project?.cloudBusinessBinding?.businessId ?? ''
  if (!config) return null
  const place = [config.accountSession, projectId, businessId].join()
  return (
    <LifeAppFrame desk="calendar">
      <OpenCalendar
        key={place}
        place={place}
        bridge={workbench.bridge}
        onBehalf={{ projectId, businessId }}
        ownAddress={config.userEmail}
        calendarChatPrompt={(text, options) =>
          ask('calendar', text, options?.onlyReads ? engineThatReads() : readLifeAppEngine(), options)
        }
        onSignIn={isSignedIn(config) ? undefined : () => account.showSignIn(true)}
      />
    </LifeAppFrame>
  )
}

interface OpenCalendarProps extends CalendarNeeds {
  place: string
  onSignIn?: () => void
}

function OpenCalendar({ place, onSignIn, ...needs }: OpenCalendarProps) {
  const workbench = useWorkbench()
  const [calendar] = useState(() => calendarsOf(workbench)(place, () => createCalendar(needs)))
  const mode = useStore(calendar.state, state => state.mode)
  const formOpening = useStore(calendar.state, state => state.formOpening)
  const selected = useStore(calendar.state, ({ snapshot, selectedKey }) =>
    snapshot?.events.find(event => eventKey(event) === selectedKey),
  )
  useEffect(() => {
    void calendar.refresh()
    return calendar.dismissMessages
  }, [calendar])
  useKeptFresh(calendar.reload, REFRESH_MS)
  useNoticeTarget('calendar', calendar.showEvent)

  return (
    <section
      className="integrations-calendar"
      aria-label="Calendar"
      tabIndex={-1}
      data-calendar-view="true"
      data-calendar-mode={mode}
      onKeyDown={event => event.key === 'Escape' && !event.defaultPrevented && calendar.closeSide()}
    >
      <CalendarToolbar calendar={calendar} />
      <CalendarMessages calendar={calendar} onSignIn={onSignIn} />
      <div className="integrations-calendar-body">
        <CalendarGrid calendar={calendar} />
        {selected && (
          <EventDetails
            key={eventKey(selected)}
            calendar={calendar}
            event={selected}
            ownAddress={needs.ownAddress}
          />
        )}
        {formOpening && <NewEventForm key={formOpening} calendar={calendar} />}
      </div>
      <CalendarFoot calendar={calendar} />
    </section>
  )
}
