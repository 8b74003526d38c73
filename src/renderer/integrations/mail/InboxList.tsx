import { Archive, CloudOff, Inbox as InboxIcon, MailX, SearchX } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { InboxMessage } from '../../../types'
import { Button, EmptyState, ForScreenReaders, SectionLoading, WindowedList } from '../../ui'
import type { Inbox } from './inbox'
import { type InboxState, isRead } from './inboxState'
import { formatInboxAge } from './inboxTexts'

/** The height of a row, as in inbox.css. */
const ROW_HEIGHT = 76

const elementIdOf = (messageId: string) => `inbox-row-${messageId}`

export function InboxList({ inbox }: { inbox: Inbox }) {
  const hasRows = useStore(inbox.state, state => state.rows.length > 0)
  const resultsFor = useStore(inbox.state, state => state.resultsFor)
  const error = useStore(inbox.state, state => (state.snapshot ? state.error : ''))
  const isConnected = useStore(inbox.state, state => state.isConnected)
  return (
    <div className="integrations-inbox-list">
      {resultsFor && (
        <p className="integrations-inbox-line" data-inbox-search-active="">
          <span>
            Showing results for <strong>{resultsFor}</strong>
          </span>
          <Button size="small" look="quiet" onClick={() => inbox.search('')}>
            Clear
          </Button>
        </p>
      )}
      {error && (
        <p className="integrations-inbox-line" role="alert">
          <span>{error}</span>
          {hasRows && !isConnected && <ConnectGmail inbox={inbox} />}
        </p>
      )}
      {hasRows ? <Rows inbox={inbox} /> : <NoRows inbox={inbox} />}
    </div>
  )
}

function Rows({ inbox }: { inbox: Inbox }) {
  const rows = useStore(inbox.state, state => state.rows)
  const list = useRef<HTMLDivElement>(null)
  // Bypasses React, so that a key updates two rows and not the whole list.
  useEffect(() => {
    function showSelected({ rows, selectedId }: InboxState): void {
      const index = rows.findIndex(({ id }) => id === selectedId)
      if (index < 0) list.current?.removeAttribute('aria-activedescendant')
      else {
        list.current?.setAttribute('aria-activedescendant', elementIdOf(selectedId))
        bringIntoView(list.current!, index)
      }
    }
    showSelected(inbox.state.getState())
    return inbox.state.subscribe(
      (shown, before) => shown.selectedId !== before.selectedId && showSelected(shown),
    )
  }, [inbox])
  return (
    <div ref={list} className="integrations-inbox-rows" role="listbox" aria-label="Messages" tabIndex={0}>
      <WindowedList
        label="Newest first"
        items={rows}
        idOf={({ id }) => id}
        guessHeight={() => ROW_HEIGHT}
        renderRow={message => <Row inbox={inbox} message={message} />}
      />
    </div>
  )
}

/** Uses the index, as distant rows aren't in the page. Returns whether more than half of the row was hidden. */
export function bringIntoView(list: Element, index: number): boolean {
  const scroller = list.querySelector('[role=group]')
  if (!scroller) return false
  const top = index * ROW_HEIGHT
  const before = scroller.scrollTop
  scroller.scrollTop = Math.min(top, Math.max(before, top + ROW_HEIGHT - scroller.clientHeight))
  return Math.abs(scroller.scrollTop - before) > ROW_HEIGHT / 2
}

const Row = memo(function Row({ inbox, message }: { inbox: Inbox; message: InboxMessage }) {
  const { id, fromName, subject, snippet, date } = message
  const isSelected = useStore(inbox.state, state => state.selectedId === id)
  const hasDraft = useStore(inbox.state, state => Boolean(state.replies.get(id)?.body))
  const wasRead = useStore(inbox.state, state => isRead(state, message))
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the list has the focus and the keys
    <div
      id={elementIdOf(id)}
      className="integrations-inbox-row"
      role="option"
      aria-selected={isSelected}
      data-inbox-row={id}
      data-inbox-selected={isSelected || undefined}
      data-read={wasRead || undefined}
      onClick={() => inbox.read(id)}
    >
      <strong>
        {fromName}
        {wasRead && <ForScreenReaders>, read</ForScreenReaders>}
      </strong>
      <time>{formatInboxAge(date)}</time>
      <span>
        {hasDraft && <em>Draft </em>}
        {subject}
      </span>
      <small>{snippet}</small>
      {/* Only for the pointer: an option can't contain a button, and the keyboard has E. */}
      <span
        className="integrations-inbox-archive"
        aria-hidden="true"
        title="Archive (E)"
        data-inbox-archive=""
        onClick={event => {
          event.stopPropagation()
          inbox.putAway(id, 'archive')
        }}
      >
        <Archive />
      </span>
    </div>
  )
})

function NoRows({ inbox }: { inbox: Inbox }) {
  const { snapshot, isLoading, isConnected, error, resultsFor } = useStore(inbox.state)
  if (!isConnected)
    return (
      <EmptyState icon={<MailX />} title="Gmail is not connected" action={<ConnectGmail inbox={inbox} />}>
        {error || 'Connect it to read and answer your mail here.'}
      </EmptyState>
    )
  if (!snapshot && isLoading) return <SectionLoading />
  if (!snapshot)
    return (
      <EmptyState
        isFailure
        icon={<CloudOff />}
        title="No mail to show"
        action={<Button onClick={inbox.refresh}>Try again</Button>}
      >
        {error}
      </EmptyState>
    )
  return resultsFor ? (
    <EmptyState icon={<SearchX />} title="No mail matches">
      Try other words, or a sender such as from:maya.
    </EmptyState>
  ) : (
    <EmptyState icon={<InboxIcon />} title="All clear">
      New mail appears here as it arrives.
    </EmptyState>
  )
}

function ConnectGmail({ inbox }: { inbox: Inbox }) {
  const isConnecting = useStore(inbox.state, state => state.isConnecting)
  return (
    <Button look="primary" busy={isConnecting} busyLabel="Connecting…" onClick={inbox.connectGmail}>
      Connect Gmail
    </Button>
  )
}
