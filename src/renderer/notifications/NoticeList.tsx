import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { withLocalTimes } from '../../lib/base/text/timeTexts'
import type { NotificationCenterRow } from '../../types'
import { messageTimeLabel } from '../chat/thread/message/messageTime'
import { useWorkbench } from '../frame'
import { Button, EmptyState, IconButton, SectionLoading, useLocalDay } from '../ui'
import { noticesOf } from './notices'

/** Otherwise, "Clear all" would get the focus, and pressing Enter twice on the bell would clear the list. */
const takeFocus = (list: HTMLElement | null) => list?.focus()

/** The unread notices, newest first. */
export function NoticeList({ onLeave }: { onLeave: () => void }) {
  const notices = noticesOf(useWorkbench())
  const { rows, failure } = useStore(notices.state)
  useLocalDay()

  if (failure === 'load')
    return (
      <EmptyState
        title="Notifications couldn’t be read"
        isFailure
        action={<Button onClick={notices.load}>Try again</Button>}
      />
    )
  if (!rows) return <SectionLoading />
  if (rows.length === 0)
    return (
      <EmptyState title="You’re all caught up">
        Replies that finish while you look elsewhere wait here.
      </EmptyState>
    )

  function opener(row: NotificationCenterRow) {
    const go = notices.wayTo(row.action)
    if (!go) return undefined
    return () => {
      void notices.dismiss([row])
      onLeave()
      go()
    }
  }

  return (
    <>
      <div className="notifications-head">
        <h2>Notifications</h2>
        <Button look="quiet" size="small" onClick={() => notices.dismiss(rows)}>
          Clear all
        </Button>
      </div>
      {failure && <p role="alert">That couldn’t be saved. Check that the disk has room, then try again.</p>}
      <ul ref={takeFocus} tabIndex={-1}>
        {rows.toReversed().map(row => (
          <Notice key={row.id} row={row} onOpen={opener(row)} onDismiss={() => notices.dismiss([row])} />
        ))}
      </ul>
    </>
  )
}

interface NoticeProps {
  row: NotificationCenterRow
  onOpen?: () => void
  onDismiss: () => void
}

function Notice({ row: { title, body, ts }, onOpen, onDismiss }: NoticeProps) {
  const Words = onOpen ? 'button' : 'div'
  return (
    <li>
      <Words className="notifications-words" type={onOpen && 'button'} onClick={onOpen}>
        <strong>{title}</strong>
        <time dateTime={new Date(ts).toJSON()}>{messageTimeLabel({ createdAt: ts })}</time>
        {body && <span>{withLocalTimes(body)}</span>}
      </Words>
      <IconButton label="Dismiss" icon={<X />} size="small" tooltipSide="left" onClick={onDismiss} />
    </li>
  )
}
