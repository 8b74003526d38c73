import type { Message, ReceiptAction } from '../../../../types'
import { ReceiptActions, TurnReceiptCard } from '../../tools'
import { Failure } from './Failure'
import { InterruptedTurnActions } from './InterruptedTurnActions'
import { isInterrupted } from './isInterrupted'
import type { MessageRowProps } from './MessageRow'

const AFTER_FAILURE: readonly ReceiptAction[] = ['retry', 'handoff-claude', 'handoff-codex']
const AFTER_STOP: readonly ReceiptAction[] = ['resume', 'retry']

/** Under a reply: the ways on after a failure or a stop, and the receipt. */
export function Outcome({ message, showReceipt, isOnDevice, repliedWith, onReceiptAction }: MessageRowProps) {
  const { id, failure, receipt, setup, turnOutcome } = message
  const onAction = onReceiptAction && ((action: ReceiptAction) => onReceiptAction(id, action))
  if (isInterrupted(message))
    return <InterruptedTurnActions messageId={id} receipt={receipt} onAction={onReceiptAction} />
  const afterFailure: readonly ReceiptAction[] = [
    // The reason may send the person there.
    ...(failure?.includes('Settings') ? (['open-settings'] as const) : []),
    ...(isOnDevice || message.staysOnDevice ? (['retry'] as const) : AFTER_FAILURE),
  ]
  const ways = turnOutcome === 'failed' ? afterFailure : AFTER_STOP
  const retry = onAction && !repliedWith && <ReceiptActions actions={ways} onAction={onAction} />
  const remedy = setup && onAction && <ReceiptActions actions={setupActions(setup)} onAction={onAction} />
  const card = !setup && receipt && showReceipt && <TurnReceiptCard receipt={receipt} onAction={onAction} />
  if (turnOutcome === 'failed')
    return (
      <>
        <Failure reason={failure}>{remedy || (!card && retry)}</Failure>
        {card}
      </>
    )
  return remedy || card || (turnOutcome === 'stopped' && retry)
}

const setupActions = ({ action, lookAround }: NonNullable<Message['setup']>): ReceiptAction[] => [
  action === 'sign-in' ? 'sign-in' : 'open-settings',
  ...(lookAround ? (['look-around'] as const) : []),
]
