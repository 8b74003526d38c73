import { RotateCcw } from 'lucide-react'
import { useState } from 'react'
import type { NuvroTurnReceipt, ReceiptAction } from '../../../../types'
import { Button, Card } from '../../../ui'

interface InterruptedTurnActionsProps {
  messageId: string
  receipt?: NuvroTurnReceipt
  /** Missing where the chat can only be read. */
  onAction?: (messageId: string, action: ReceiptAction) => void
}

/** Under a reply that a reload or a quit has cut off. */
export function InterruptedTurnActions({ messageId, receipt, onAction }: InterruptedTurnActionsProps) {
  const [showsReceipt, setShowsReceipt] = useState(false)
  return (
    <Card
      className="chat-interrupted"
      data-interrupted-actions="true"
      {...(receipt && {
        'data-interrupted-receipt': 'true',
        'data-interrupted-receipt-path': receipt.path ?? '',
      })}
    >
      <div>
        <strong>Stopped before it finished</strong>
        {onAction ? (
          <p>Retrying may repeat work that already ran.</p>
        ) : (
          <p data-interrupted-next="send">Send a new message to pick it up again.</p>
        )}
      </div>
      {receipt && (
        <Button
          look="quiet"
          aria-expanded={showsReceipt}
          data-interrupted-receipt-toggle="true"
          onClick={() => setShowsReceipt(!showsReceipt)}
        >
          {showsReceipt ? 'Hide receipt' : 'View receipt'}
        </Button>
      )}
      {onAction && (
        <Button
          icon={<RotateCcw />}
          data-interrupted-action="retry"
          onClick={() => onAction(messageId, 'retry')}
        >
          Retry
        </Button>
      )}
      {showsReceipt && <pre>{JSON.stringify(receipt, null, 2)}</pre>}
    </Card>
  )
}
