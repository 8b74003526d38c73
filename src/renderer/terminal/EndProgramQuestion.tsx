import { useRef } from 'react'
import { Button, Dialog } from '../ui'

export interface RunningTerminal {
  number: number
  program: string
}

interface EndProgramQuestionProps {
  /** The terminal that is to close. */
  of: RunningTerminal | undefined
  onCancel: () => void
  onConfirm: (number: number) => void
}

export function EndProgramQuestion({ of: terminal, onCancel, onConfirm }: EndProgramQuestionProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  return (
    <Dialog
      open={terminal !== undefined}
      onOpenChange={onCancel}
      isQuestion
      size="small"
      firstFocus={cancel}
      title={`Close Terminal ${terminal?.number}?`}
      description={`It ends ${terminal?.program}, which is still running there.`}
      actions={
        <>
          <Button ref={cancel} onClick={onCancel}>
            Cancel
          </Button>
          <Button look="danger" onClick={() => terminal && onConfirm(terminal.number)}>
            End and close
          </Button>
        </>
      }
    />
  )
}
