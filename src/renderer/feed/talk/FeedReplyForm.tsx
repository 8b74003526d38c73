import { type FormEvent, useRef, useState } from 'react'
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { SHORT_TEXT_MAX } from '../../../lib/feed/view/records'
import { usePlace } from '../../frame'
import { keptTexts, useKeptText } from '../../keptTexts'
import { Button } from '../../ui'
import './talk.css'

interface FeedReplyFormProps {
  /** The card that is answered, if any. */
  cardId?: string
  label: string
  maxLength?: number
  /** `again`: sent, and the form stays open. False: not sent. */
  onReply(text: string): Promise<'again' | boolean>
  /** A form that can be closed was opened for this, and takes the focus. */
  onClose?(): void
}

/** One line, and "Send". */
export function FeedReplyForm({
  cardId = '',
  label,
  maxLength = SHORT_TEXT_MAX,
  onReply,
  onClose,
}: FeedReplyFormProps) {
  const keptAs = `feed-reply:${usePlace(place => place.projectId)}/${cardId}`
  const [text, setText] = useKeptText(keptAs)
  const [isRefused, setIsRefused] = useState(false)
  const [inTurn] = useState(() => createKeyedQueue())
  const field = useRef<HTMLInputElement>(null)
  const underway = useRef(0)

  /** Clears the field for the next words at once, and puts back those that couldn't be sent. */
  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    const words = text.trim()
    if (!words) return
    setText('')
    underway.current += 1
    const outcome = await inTurn('', () => onReply(words))
    underway.current -= 1
    setIsRefused(!outcome)
    if (!outcome) setText(`${words} ${keptTexts.read(keptAs)}`.trim())
    // The next words may be on their way, or half typed.
    if (outcome === true && underway.current === 0 && field.current?.value === '') onClose?.()
  }

  return (
    <form className="feed-field" onSubmit={send}>
      <input
        ref={field}
        // biome-ignore lint/a11y/noAutofocus: the person has just opened it
        autoFocus={onClose !== undefined}
        value={text}
        maxLength={maxLength}
        placeholder={label}
        aria-label={label}
        aria-invalid={isRefused || undefined}
        onChange={event => setText(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Escape') return
          // Escape would also close what the form is in.
          event.preventDefault()
          event.currentTarget.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true })
          onClose?.()
        }}
      />
      <Button type="submit" look="primary" size="small" disabled={!text.trim()}>
        Send
      </Button>
    </form>
  )
}
