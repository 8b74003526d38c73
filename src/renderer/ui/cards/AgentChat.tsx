import { useState } from 'react'
import { Button } from '../Button'
import './agentChat.css'
import { CardFrame, type FrameProps } from './CardFrame'

export interface AgentChatProps extends FrameProps {
  messages: { id: string; role: string; label?: string; text: string }[]
  placeholder?: string
  sendLabel?: string
  onSubmit?: (text: string) => void
}

export function AgentChat({
  messages,
  placeholder = 'Ask Nuvro',
  sendLabel = 'Send',
  onSubmit,
  ...frame
}: AgentChatProps) {
  const [text, setText] = useState('')
  const trimmed = text.trim()
  return (
    <CardFrame {...frame}>
      <div className="ui-kit-transcript" role="log" aria-live="polite">
        {messages.map(({ id, role, label, text }) => (
          <div key={id} data-role={role}>
            <small>{label ?? role}</small>
            {text}
          </div>
        ))}
      </div>
      <form
        className="ui-kit-message"
        onSubmit={event => {
          event.preventDefault()
          if (!trimmed) return
          onSubmit?.(trimmed)
          setText('')
        }}
      >
        <textarea
          aria-label="Message"
          rows={2}
          placeholder={placeholder}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button type="submit" look="primary" disabled={!trimmed}>
          {sendLabel}
        </Button>
      </form>
    </CardFrame>
  )
}
