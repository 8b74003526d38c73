import { useEffect, useRef } from 'react'
import { Button, Dialog, KeyCap, useStableCallback } from '../../ui'

const REASONS = { running: 'Its reply is still being written, and goes on.' }

interface CloseTabDialogProps {
  label: string
  reason: keyof typeof REASONS
  onCancel: () => void
  onConfirm: () => void
}

export function CloseTabDialog({ label, reason, onCancel, onConfirm }: CloseTabDialogProps) {
  const close = useRef<HTMLButtonElement>(null)
  const confirmOnEnter = useStableCallback((event: KeyboardEvent) => {
    // A button with the focus takes the key itself.
    if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return
    event.preventDefault()
    event.stopPropagation()
    onConfirm()
  })
  useEffect(() => {
    window.addEventListener('keydown', confirmOnEnter, true)
    return () => window.removeEventListener('keydown', confirmOnEnter, true)
  }, [confirmOnEnter])

  return (
    <Dialog
      open
      onOpenChange={onCancel}
      size="small"
      firstFocus={close}
      title="Close this tab?"
      description={
        <>
          {REASONS[reason]} <q className="frame-tab-label">{label}</q> will stay in the sidebar.
        </>
      }
      actions={
        <>
          <Button className="frame-tab-answer" onClick={onCancel}>
            Cancel <KeyCap>Esc</KeyCap>
          </Button>
          <Button ref={close} className="frame-tab-answer" look="primary" onClick={onConfirm}>
            Close <KeyCap>↵</KeyCap>
          </Button>
        </>
      }
    />
  )
}
