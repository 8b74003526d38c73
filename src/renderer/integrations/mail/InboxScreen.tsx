import { type ReactNode, useRef } from 'react'
import { useStore } from 'zustand'
import { KeyCap } from '../../ui'
import { InboxComposeBox } from './InboxComposeBox'
import { InboxHeader } from './InboxHeader'
import { InboxList } from './InboxList'
import { InboxToasts } from './InboxToasts'
import type { Inbox } from './inbox'
import './inbox.css'
import { ReadingPane } from './ReadingPane'
import { KEY_HINTS, useInboxKeys } from './useInboxKeys'

/** The list beside the open message or draft. If there is no room for both, only one is shown. */
export function InboxScreen({ inbox, chatToggle }: { inbox: Inbox; chatToggle?: ReactNode }) {
  const screen = useRef<HTMLElement>(null)
  useInboxKeys(inbox, screen)
  return (
    <section ref={screen} className="integrations-inbox" aria-label="Inbox" data-inbox-view="true">
      <InboxHeader inbox={inbox} chatToggle={chatToggle} />
      <div className="integrations-inbox-body">
        <InboxList inbox={inbox} />
        <Beside inbox={inbox} />
      </div>
      <InboxToasts inbox={inbox} />
    </section>
  )
}

function Beside({ inbox }: { inbox: Inbox }) {
  const isComposing = useStore(inbox.state, state => state.isComposing)
  const opened = useStore(inbox.state, state => state.opened)
  const hasRows = useStore(inbox.state, state => state.rows.length > 0 || state.isLoading)
  if (isComposing) return <InboxComposeBox inbox={inbox} />
  if (opened) return <ReadingPane inbox={inbox} message={opened} />
  if (!hasRows) return null
  return (
    <dl className="integrations-inbox-keys" aria-label="Keys">
      {KEY_HINTS.map(([keys, what]) => (
        <div key={what}>
          <dt>{what}</dt>
          <dd>
            <KeyCap>{keys}</KeyCap>
          </dd>
        </div>
      ))}
    </dl>
  )
}
