import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { InboxMessage } from '../../../types'
import { isFocusFree } from '../../ui/isFocusFree'
import { DraftForm } from './DraftForm'
import { addressReply, canSendReply, type ReplyDraft } from './drafts'
import type { Inbox } from './inbox'
import { ownAddressOf } from './inboxState'
import { useListAfterwards } from './useListAfterwards'

export interface InboxReplyBoxProps {
  inbox: Inbox
  message: InboxMessage
  draft: ReplyDraft
  offersReplyAll: boolean
}

export function InboxReplyBox({ inbox, message, draft, offersReplyAll }: InboxReplyBoxProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const asked = useStore(inbox.state, state => state.replyAsked)
  const cc = useStore(
    inbox.state,
    state => addressReply(message, draft, state.details.get(message.id), ownAddressOf(state)).cc,
  )
  const { isSending, error } = draft
  // Doesn't take the focus for a draft that the person merely passes in the list.
  useEffect(() => {
    if (asked > 0 && !isSending && isFocusFree()) field.current?.focus()
  }, [asked, isSending])
  useListAfterwards()
  const discard = () => inbox.discardReply(message.id)

  const replyAll = offersReplyAll && (
    <label>
      <input
        type="checkbox"
        checked={draft.replyAll}
        onChange={({ target }) => inbox.editReply(message.id, { replyAll: target.checked })}
      />
      Reply all
    </label>
  )
  return (
    <DraftForm
      label="Reply"
      canSend={canSendReply(draft)}
      isSending={isSending}
      error={error}
      options={replyAll}
      onSend={() => inbox.sendReply(message)}
      onEscape={discard}
      onDiscard={discard}
    >
      <p>
        <span>To</span> {message.fromEmail}
      </p>
      {cc && (
        <p>
          <span>Cc</span> {cc}
        </p>
      )}
      <textarea
        ref={field}
        rows={4}
        aria-label="Write a reply"
        placeholder="Write a reply"
        value={draft.body}
        onChange={({ target }) => inbox.editReply(message.id, { body: target.value })}
      />
    </DraftForm>
  )
}
