import { X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '../../ui'
import { DraftForm } from './DraftForm'
import { asOneLine, canSendComposed } from './drafts'
import type { Inbox } from './inbox'
import { ownAddressOf } from './inboxState'
import { useListAfterwards } from './useListAfterwards'

export function InboxComposeBox({ inbox }: { inbox: Inbox }) {
  const draft = useStore(inbox.state, state => state.compose)
  const from = useStore(inbox.state, ownAddressOf)
  const recipient = useRef<HTMLInputElement>(null)
  const isSending = draft?.isSending
  // Also after a failed send, during which the fields were disabled.
  useEffect(() => {
    if (!isSending) recipient.current?.focus()
  }, [isSending])
  useListAfterwards()
  if (!draft) return null

  return (
    <div className="integrations-inbox-pane">
      <div role="toolbar" aria-label="New message">
        <IconButton
          label="Close and keep the draft"
          shortcut="Esc"
          icon={<X />}
          onClick={inbox.closeComposed}
        />
      </div>
      <div className="integrations-inbox-sheet">
        <h2>New message</h2>
        <DraftForm
          label="New message"
          canSend={canSendComposed(draft)}
          isSending={isSending}
          error={draft.error}
          onSend={inbox.sendComposed}
          onEscape={inbox.closeComposed}
          onDiscard={inbox.discardComposed}
        >
          {from && (
            <p>
              <span>From</span> {from}
            </p>
          )}
          <label>
            <span>To</span>
            <input
              ref={recipient}
              value={draft.to}
              onChange={({ target }) => inbox.editComposed({ to: target.value })}
            />
          </label>
          <label>
            <span>Subject</span>
            <input
              value={draft.subject}
              onChange={({ target }) => inbox.editComposed({ subject: asOneLine(target.value) })}
            />
          </label>
          <textarea
            rows={6}
            aria-label="Message"
            placeholder="Message"
            value={draft.body}
            onChange={({ target }) => inbox.editComposed({ body: target.value })}
          />
        </DraftForm>
      </div>
    </div>
  )
}
