import { CornerDownRight, X } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../ui'
import type { QueuedFollowUp } from '../model'
import './queuedMessages.css'

export interface QueuedMessagesProps {
  queued: readonly QueuedFollowUp[]
  /** A reply is on its way. If none is, the messages are left over from one that was cut off. */
  isRunning: boolean
  /** Hands the messages to the running reply, if its engine takes them. Otherwise they wait on. */
  onSendNow: () => Promise<void>
  isSendingNow: boolean
  onCancel: () => void
}

/** What goes out when the running reply is over. */
export function QueuedMessages({
  queued,
  isRunning,
  onSendNow,
  isSendingNow,
  onCancel,
}: QueuedMessagesProps) {
  const ids = queued.map(({ id }) => id).join()
  /** Ids that the engine refused. */
  const [refused, setRefused] = useState('')
  const isRefused = refused === ids
  const canSendNow = !isRunning || (!isRefused && queued.every(({ attachments }) => attachments.length === 0))
  const isLeftOver = queued.some(message => message.isLeftOver)
  return (
    <section className="chat-queued-messages" aria-label="Queued messages">
      <ol>
        {queued.map(({ id, text, attachments, options }) => (
          <li key={id}>
            <CornerDownRight />
            <span>{options.displayText || text || attachments.map(({ name }) => name).join(', ')}</span>
          </li>
        ))}
      </ol>
      {queued.length > 1 && <small>Queued ({queued.length})</small>}
      {isRunning && isRefused && <small role="status">Goes out after this reply</small>}
      {isRunning && isLeftOver && <small role="status">Waits until you send it</small>}
      {canSendNow && (
        <Button
          look="quiet"
          size="small"
          busy={isSendingNow}
          onClick={() => void onSendNow().then(() => setRefused(ids))}
        >
          Send now
        </Button>
      )}
      <IconButton label="Cancel queued" icon={<X />} size="small" onClick={onCancel} />
    </section>
  )
}
