import { type FormEvent, useRef, useState } from 'react'
import { SHORT_TEXT_MAX } from '../../../lib/feed/view/records'
import { Button } from '../../ui'
import { typedSince } from '../../ui/typedSince'
import './talk.css'

interface FeedReplyFormProps {
  label: string
  maxLength?: number
  /** `again`: it was sent, and the form stays. False: it wasn't sent. */
  onReply(text: string): Promise<'again' | boolean>
  /** A form that can be closed was opened for this, and takes the focus. */
  onClose?(): void
}

/** One line, and "Send". */
export function FeedReplyForm({ label, maxLength = SHORT_TEXT_MAX, onReply, onClose }: FeedReplyFormProps) {
  const [text, setText] = useState('')
  const [state, setState] = useState<'idle' | 'sending' | 'invalid'>('idle')
  const isSending = useRef(false)

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (!text.trim() || isSending.current) return
    isSending.current = true
    setState('sending')
    const outcome = await onReply(text.trim())
    isSending.current = false
    setState(outcome ? 'idle' : 'invalid')
    if (outcome) setText(now => typedSince(text, now))
    if (outcome === true) onClose?.()
  }

  return (
    <form className="feed-field" onSubmit={send}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the person has just opened it
        autoFocus={onClose !== undefined}
        value={text}
        maxLength={maxLength}
        placeholder={label}
        aria-label={label}
        aria-invalid={state === 'invalid' || undefined}
        onChange={event => setText(event.target.value)}
        onKeyDown={({ key, nativeEvent, currentTarget }) => {
          if (key !== 'Escape' || nativeEvent.isComposing) return
          currentTarget.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true })
          onClose?.()
        }}
      />
      <Button type="submit" look="primary" size="small" disabled={state === 'sending' || !text.trim()}>
        Send
      </Button>
    </form>
  )
}
