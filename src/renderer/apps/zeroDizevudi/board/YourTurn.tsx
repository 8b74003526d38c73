import { type Ref, useState } from 'react'
import type { Result, TurnCard } from '../../../../types'
import { useKeptText } from '../../../keptTexts'
import { Button, TextField } from '../../../ui'

export interface YourTurnProps {
  campaignId: string
  cards: TurnCard[]
  /** `text` is empty if news is only acknowledged. */
  onSend: (card: TurnCard, text: string) => Promise<Result>
  ref: Ref<HTMLElement>
}

/** One card at a time, selected by its key, so that a new card never replaces the one being answered. */
export function YourTurn({ campaignId, cards, onSend, ref }: YourTurnProps) {
  const [key, setKey] = useState<string>()
  const at = Math.max(
    0,
    cards.findIndex(card => card.key === key),
  )
  const card = cards[at]
  if (!card) return null
  return (
    <section className="apps-zero-turn" aria-label="Your turn" ref={ref} onInput={() => setKey(card.key)}>
      <header>
        <h3>Your turn</h3>
        {cards.length > 1 && (
          <Button look="quiet" size="small" onClick={() => setKey(cards[(at + 1) % cards.length]?.key)}>
            {at + 1} of {cards.length} →
          </Button>
        )}
      </header>
      <p>{card.text}</p>
      <TurnAnswerForm key={card.key} campaignId={campaignId} card={card} onSend={onSend} />
    </section>
  )
}

interface TurnAnswerProps extends Pick<YourTurnProps, 'campaignId' | 'onSend'> {
  card: TurnCard
}

function TurnAnswerForm({ campaignId, card, onSend }: TurnAnswerProps) {
  const [text, setText] = useKeptText(`campaign-answer:${campaignId}:${card.key}`)
  const [{ isSending, error }, setSend] = useState<{ isSending?: boolean; error?: string }>({})

  async function send(words: string): Promise<void> {
    setSend({ isSending: true })
    const { ok, error } = await onSend(card, words)
    if (ok) setText('')
    setSend({ error })
  }

  return (
    <form
      className="apps-zero-form"
      onSubmit={event => {
        event.preventDefault()
        void send(text.trim())
      }}
    >
      {card.kind === 'learn' ? (
        <Button type="submit" disabled={isSending}>
          Got it
        </Button>
      ) : (
        <>
          <TextField
            label="Your answer"
            hidesLabel
            placeholder="Your answer"
            disabled={isSending}
            value={text}
            onChange={event => setText(event.target.value)}
          />
          <Button type="submit" disabled={isSending || !text.trim()}>
            Answer
          </Button>
          {['Yes', 'No'].map(word => (
            <Button key={word} disabled={isSending} onClick={() => send(word)}>
              {word}
            </Button>
          ))}
        </>
      )}
      {error && (
        <p className="apps-zero-error" role="alert">
          {error}
        </p>
      )}
    </form>
  )
}
