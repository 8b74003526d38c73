import { CircleAlert, CircleCheck, X } from 'lucide-react'
import { useStore } from 'zustand'
import { GOOGLE_CALENDAR } from '../../../lib/integrations/calendar/desktopCalendarShape'
import { CALENDAR_NOT_CONNECTED } from '../../../lib/integrations/failureTexts'
import { Button, IconButton } from '../../ui'
import { CalendarIcon } from './CalendarIcon'
import type { Calendar } from './model/calendar'

/** One line: an error, else the last result, else the offer to connect Google. */
export function CalendarMessages({ calendar, onSignIn }: { calendar: Calendar; onSignIn?: () => void }) {
  const { error, notice, snapshot, working } = useStore(calendar.state)
  const google = snapshot?.sources?.find(({ id }) => id === GOOGLE_CALENDAR)
  const lacksGoogle =
    google && !snapshot?.stale && (onSignIn || [google.status, google.code].includes('not_connected'))
  if (!error && !notice && !lacksGoogle) return null
  const isFault = error && error !== CALENDAR_NOT_CONNECTED && !(google?.code && google.detail === error)
  return (
    <div
      className="integrations-calendar-message"
      data-kind={isFault ? 'error' : notice ? 'notice' : 'offer'}
    >
      {isFault ? <CircleAlert /> : notice ? <CircleCheck /> : <CalendarIcon />}
      <p role={isFault ? 'alert' : 'status'}>{error || notice || 'See your Google events here too.'}</p>
      {lacksGoogle ? (
        <Button
          size="small"
          busy={working.includes('connect')}
          onClick={onSignIn ?? calendar.connectGoogleCalendar}
        >
          {onSignIn ? 'Sign in' : 'Connect Google Calendar'}
        </Button>
      ) : (
        <IconButton label="Dismiss" icon={<X />} size="small" onClick={calendar.dismissMessages} />
      )}
    </div>
  )
}
