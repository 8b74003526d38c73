import { X } from 'lucide-react'
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { Button, IconButton, KeyCap } from '../../ui'
import type { HeldAction } from './heldActions'
import type { Inbox } from './inbox'
import { countOfMessages } from './inboxTexts'

const GOOD_NEWS_MS = 6000

/** Actions that can still be undone, and the last result. A failure stays until it is dismissed. */
export function InboxToasts({ inbox }: { inbox: Inbox }) {
  const held = useStore(inbox.state, state => state.held)
  const notice = useStore(inbox.state, state => state.notice)
  useEffect(() => {
    if (!notice || notice.isFailure) return
    const timer = setTimeout(inbox.dismissNotice, GOOD_NEWS_MS)
    return () => clearTimeout(timer)
  }, [inbox, notice])

  return (
    <div className="integrations-inbox-toasts" aria-live="polite">
      {notice && (
        <p role={notice.isFailure ? 'alert' : undefined}>
          {notice.text}
          {notice.undo && (
            <Button size="small" look="quiet" onClick={notice.undo}>
              Undo
            </Button>
          )}
          <IconButton label="Dismiss" size="small" icon={<X />} onClick={inbox.dismissNotice} />
        </p>
      )}
      {held.length > 0 && (
        <p data-inbox-toast="">
          {heldText(held)}
          <Button size="small" look="quiet" data-inbox-undo="" onClick={inbox.undo}>
            Undo <KeyCap>Z</KeyCap>
          </Button>
        </p>
      )}
    </div>
  )
}

function heldText(held: readonly HeldAction[]): string {
  const deleted = held.filter(({ action }) => action === 'trash').length
  const archived = held.length - deleted
  return [
    archived && `Archived ${countOfMessages(archived)}`,
    deleted && `Deleted ${countOfMessages(deleted)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
