import { CalendarDays, Clock, ExternalLink, MapPin, Repeat, Sparkles } from 'lucide-react'
import { useStore } from 'zustand'
import { isRecurringInstance } from '../../../../lib/integrations/calendar/calendarRecurrence'
import type { CalendarEvent } from '../../../../types'
import { Button } from '../../../ui'
import { type Calendar, isGoogleEvent, isLeftToChat } from '../model/calendar'
import { isOwnAddress } from '../model/guests'
import { eventDayLabel, formatEventTimeRange, titleOf } from '../model/labels'
import { ChangePanel } from './ChangePanel'
import { Guests } from './Guests'
import { SideSheet } from './SideSheet'

interface EventDetailsProps {
  calendar: Calendar
  event: CalendarEvent
  ownAddress: string
}

export function EventDetails({ calendar, event, ownAddress }: EventDetailsProps) {
  const { detail, eventChoice, working, snapshot } = useStore(calendar.state)
  const repeats = isRecurringInstance(event.id)
  const source = snapshot?.sources?.find(({ id }) => id === event.source)?.name
  const facts = [
    { Icon: Clock, text: event.allDay ? `${eventDayLabel(event)} · All day` : formatEventTimeRange(event) },
    { Icon: Repeat, text: repeats && 'Repeats' },
    { Icon: MapPin, text: event.location },
    { Icon: CalendarDays, text: event.accountEmail || event.calendarName || source },
  ]
  const act = (kind: Parameters<Calendar['runCalendarEventAction']>[1]) => () =>
    calendar.runCalendarEventAction(event, kind)

  return (
    <SideSheet title={titleOf(event)} onClose={calendar.closeSide}>
      <ul className="integrations-calendar-facts">
        {facts.map(
          ({ Icon, text }) =>
            text && (
              <li key={Icon.displayName}>
                <Icon />
                {text}
              </li>
            ),
        )}
      </ul>
      {event.description && <p>{event.description}</p>}
      {isGoogleEvent(event) && (
        <Guests
          detail={detail}
          isOwn={address => isOwnAddress(address, event, ownAddress)}
          isReplying={working.includes('reply')}
          onReply={reply => calendar.reply(event, reply)}
        />
      )}
      {eventChoice ? (
        <ChangePanel
          choice={eventChoice}
          repeats={repeats}
          isLeftToChat={isLeftToChat(event, eventChoice.kind)}
          isWorking={working.includes('change')}
          onChange={calendar.setEventChoice}
          onLeaveTime={() => calendar.leaveTimeToChat(event)}
          onConfirm={() => calendar.confirmCalendarEventChange(event)}
        />
      ) : (
        <section className="integrations-calendar-actions">
          <Button icon={<Sparkles />} onClick={act('prep')}>
            Prepare
          </Button>
          <Button icon={<ExternalLink />} disabled={!event.htmlLink} onClick={act('open')}>
            Open
          </Button>
          <Button onClick={act('reschedule')}>Reschedule</Button>
          <Button onClick={act('cancel')}>Cancel event</Button>
        </section>
      )}
    </SideSheet>
  )
}
