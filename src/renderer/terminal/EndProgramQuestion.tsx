import { LossQuestion } from '../ui'

export interface RunningTerminal {
  number: number
  program: string
}

interface EndProgramQuestionProps {
  /** The terminal to close. */
  of: RunningTerminal | undefined
  onCancel: () => void
  onConfirm: (number: number) => void
}

export function EndProgramQuestion({ of: terminal, onCancel, onConfirm }: EndProgramQuestionProps) {
  return (
    <LossQuestion
      open={terminal !== undefined}
      title={`Close Terminal ${terminal?.number}?`}
      description={`It ends ${terminal?.program}, which is still running there.`}
      confirm="End and close"
      onCancel={onCancel}
      onConfirm={() => terminal && onConfirm(terminal.number)}
    />
  )
}
