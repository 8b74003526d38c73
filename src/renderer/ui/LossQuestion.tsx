import { type ReactNode, useRef } from 'react'
import { Button } from './Button'
import { Dialog } from './Dialog'

interface LossQuestionProps {
  open: boolean
  title: ReactNode
  description?: ReactNode
  /** What the button says that goes through with it. */
  confirm: string
  busy?: boolean
  onCancel: () => void
  onConfirm: () => void
  /** Other ways on, between the two. */
  children?: ReactNode
}

/** Asks before something is lost or ends. The way out has the focus first. */
export function LossQuestion({
  confirm,
  busy,
  onCancel,
  onConfirm,
  children,
  ...question
}: LossQuestionProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  return (
    <Dialog
      {...question}
      onOpenChange={onCancel}
      isQuestion
      size="small"
      firstFocus={cancel}
      actions={
        <>
          <Button ref={cancel} onClick={onCancel}>
            Cancel
          </Button>
          {children}
          <Button look="danger" busy={busy} onClick={onConfirm}>
            {confirm}
          </Button>
        </>
      }
    />
  )
}
