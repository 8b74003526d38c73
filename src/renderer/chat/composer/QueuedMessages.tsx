import { CornerDownRight, X } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../ui'
import type { QueuedFollowUp } from '../model'
import './queuedMessages.css'

export interface QueuedMessagesProps {
  queued: readonly QueuedFollowUp[]
  /** They wait for a reply that is on its way. Otherwise they are left over from one that was cut off. */
  isRunning: boolean
  /** Hands them to the reply that is running, if its engine takes them. Otherwise they wait on. */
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
  /** The engine didn't take these. */
  const [refused, setRefused] = useState<readonly QueuedFollowUp[]>()
  const canSendNow =
    !isRunning || (refused !== queued && queued.every(({ attachments }) => attachments.length === 0))
  return (
    <section className="chat-queued-messages" aria-label="Queued messages">
      <ol>
        {queued.map(({ text, attachments, options }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a queue has no other names for its places
          <li key={place}>
            <CornerDownRight />
            <span>{options.displayText || text || attachments.map(({ name }) => name).join(', ')}</span>
          </li>
        ))}
      </ol>
      {queued.length > 1 && <small>Queued ({queued.length})</small>}
      {isRunning && refused === queued && <small role="status">Goes out after this reply</small>}
      {canSendNow && (
        <Button
          look="quiet"
          size="small"
          busy={isSendingNow}
          onClick={() => void onSendNow().then(() => setRefused(queued))}
        >
          Send now
        </Button>
      )}
      <IconButton label="Cancel queued" icon={<X />} size="small" onClick={onCancel} />
    </section>
  )
}
