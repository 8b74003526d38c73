import { CircleAlert } from 'lucide-react'
import type { Message, ReceiptAction } from '../../../../types'
import { ReceiptActions, TurnReceiptCard } from '../../tools'
import { InterruptedTurnActions } from './InterruptedTurnActions'
import { isInterrupted } from './isInterrupted'
import type { MessageRowProps } from './MessageRow'

/** What can be done about a reply that isn't what it should be, and the receipt of one that is. */
export function Outcome({ message, showReceipt, repliedWith, onReceiptAction }: MessageRowProps) {
  const { id, receipt, setup, turnOutcome } = message
  const onAction = onReceiptAction && ((action: ReceiptAction) => onReceiptAction(id, action))
  if (isInterrupted(message))
    return <InterruptedTurnActions messageId={id} receipt={receipt} onAction={onReceiptAction} />
  if (setup) return onAction && <ReceiptActions actions={setupActions(setup)} onAction={onAction} />
  if (receipt && showReceipt) return <TurnReceiptCard receipt={receipt} onAction={onAction} />
  const retry = onAction && !repliedWith && <ReceiptActions actions={['retry']} onAction={onAction} />
  if (turnOutcome === 'stopped') return retry
  if (turnOutcome === 'failed')
    return (
      <div className="chat-message-failure">
        <CircleAlert />
        <span>This reply ended with an error.</span>
        {retry}
      </div>
    )
  return null
}

const setupActions = ({ action, lookAround }: NonNullable<Message['setup']>): ReceiptAction[] => [
  action === 'sign-in' ? 'sign-in' : 'open-settings',
  ...(lookAround ? (['look-around'] as const) : []),
]
