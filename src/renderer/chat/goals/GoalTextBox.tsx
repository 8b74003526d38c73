import type { ComponentProps, KeyboardEvent } from 'react'

interface GoalTextBoxProps extends Omit<ComponentProps<'textarea'>, 'onChange' | 'onSubmit'> {
  onChange: (text: string) => void
  onSubmit: () => void
}

export const GoalTextBox = ({ onChange, onSubmit, ...rest }: GoalTextBoxProps) => (
  <textarea
    className="chat-goal-text"
    placeholder="What should this chat accomplish?"
    {...rest}
    onChange={({ target }) => onChange(target.value)}
    onKeyDown={event => submitOnEnter(event, onSubmit)}
  />
)

function submitOnEnter(event: KeyboardEvent, submit: () => void): void {
  const { key, shiftKey, metaKey, ctrlKey, altKey } = event
  if (key !== 'Enter' || shiftKey || metaKey || ctrlKey || altKey) return
  event.preventDefault()
  submit()
}
