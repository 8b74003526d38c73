import { pluralize } from '../../../../lib/base/text/pluralize'
import type { CalendarEventDetail } from '../../../../types'
import { Button } from '../../../ui'
import type { Reply } from '../model/calendar'

const ANSWERS: Record<string, { glyph: string; words: string }> = {
  accepted: { glyph: '✓', words: 'Accepted' },
  declined: { glyph: '✕', words: 'Declined' },
  tentative: { glyph: '?', words: 'Maybe' },
  needsAction: { glyph: '○', words: 'Awaiting reply' },
}

const REPLIES: [Reply, string][] = [
  ['accepted', 'Yes'],
  ['tentative', 'Maybe'],
  ['declined', 'No'],
]

interface GuestsProps {
  detail?: CalendarEventDetail
  isOwn: (address: string) => boolean
  isReplying: boolean
  onReply: (reply: Reply) => void
}

export function Guests({ detail, isOwn, isReplying, onReply }: GuestsProps) {
  if (!detail) return <small>Loading guests…</small>
  if (!detail.ok) return <small>Could not load the guests. Open the event again to retry.</small>
  const { attendees = [], attendeeTotal = attendees.length } = detail
  if (attendees.length === 0) return null
  const own = attendees.find(({ email }) => isOwn(email))
  return (
    <section>
      <h3>{pluralize(attendeeTotal, 'guest')}</h3>
      <ul className="integrations-calendar-guests" data-calendar-rsvp="true">
        {attendees.map(({ email, responseStatus }) => (
          <li key={email} title={email} data-answer={responseStatus}>
            <span role="img" aria-label={ANSWERS[responseStatus]?.words ?? 'No answer known'}>
              {ANSWERS[responseStatus]?.glyph ?? '·'}
            </span>
            {isOwn(email) ? 'You' : email.split('@')[0]}
          </li>
        ))}
        {attendeeTotal > attendees.length && <li>+{attendeeTotal - attendees.length} more</li>}
      </ul>
      <div className="integrations-calendar-reply">
        Going?
        {REPLIES.map(([reply, label]) => (
          <Button
            key={reply}
            size="small"
            busy={isReplying}
            aria-pressed={own?.responseStatus === reply}
            onClick={() => onReply(reply)}
          >
            {label}
          </Button>
        ))}
      </div>
    </section>
  )
}
