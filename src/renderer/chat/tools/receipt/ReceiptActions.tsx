import type { ReceiptAction } from '../../../../types'
import { Button } from '../../../ui'
import { useChats } from '../../model'

/** In the order in which they are offered. */
const LABELS: Record<ReceiptAction, string> = {
  'sign-in': 'Sign in',
  'open-settings': 'Open settings',
  resume: 'Resume',
  retry: 'Retry',
  'handoff-claude': 'Local Claude',
  'handoff-codex': 'Local Codex',
  'look-around': 'Look around',
}

interface ReceiptActionsProps {
  /** What would make sense here. What the window can't do has no button. */
  actions: readonly ReceiptAction[]
  onAction: (action: ReceiptAction) => void
}

export function ReceiptActions({ actions, onAction }: ReceiptActionsProps) {
  const { canDo } = useChats()
  const offered = (Object.keys(LABELS) as ReceiptAction[]).filter(
    action => actions.includes(action) && canDo(action),
  )
  if (offered.length === 0) return null
  return (
    <div className="chat-receipt-actions">
      {offered.map(action => (
        <Button key={action} size="small" data-receipt-action={action} onClick={() => onAction(action)}>
          {LABELS[action]}
        </Button>
      ))}
    </div>
  )
}
