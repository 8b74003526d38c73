import { Check } from 'lucide-react'
import { useId, useState } from 'react'
import type { AskQuestionChoice } from '../../../types'
import { Button, Card, TextField } from '../../ui'
import { answersIn, askQuestionAnswer, type Reply } from './labels/askQuestion'
import './askQuestionCard.css'
import './toolCards.css'

interface AskQuestionCardProps {
  /** Names the question: what was picked so far waits under it while the card isn't on the page. */
  draftKey: string
  /** Of the tool call. */
  label: string
  choices: readonly AskQuestionChoice[]
  onAnswer?: (reply: Reply) => void
  /** What the person has answered already. */
  repliedWith?: string
}

/** By question: the labels that were picked, and what the person typed instead. */
interface Draft {
  picked: readonly (readonly string[])[]
  typed: readonly string[]
}

const drafts = new Map<string, Draft>()

export function AskQuestionCard({
  draftKey,
  label,
  choices,
  onAnswer,
  repliedWith = '',
}: AskQuestionCardProps) {
  const [sent, setSent] = useState('')
  const [draft, setDraft] = useState<Draft>(
    () => drafts.get(draftKey) ?? { picked: choices.map(() => []), typed: choices.map(() => '') },
  )
  const answered = sent || answersIn(repliedWith)
  const isOpen = !answered && onAnswer !== undefined
  const reply = askQuestionAnswer(choices, draft.picked, draft.typed)

  function keep(next: Draft) {
    drafts.set(draftKey, next)
    setDraft(next)
  }

  return (
    <Card className="chat-tool-card" aria-label={label}>
      <form
        className="chat-ask"
        onSubmit={event => {
          event.preventDefault()
          if (!reply) return
          drafts.delete(draftKey)
          setSent(reply.label)
          onAnswer?.(reply)
        }}
      >
        {choices.map((choice, index) => (
          <Question
            key={choice.question}
            choice={choice}
            isOpen={isOpen}
            picked={draft.picked[index] ?? []}
            typed={draft.typed[index] ?? ''}
            onPick={picked => keep({ ...draft, picked: draft.picked.with(index, picked) })}
            onType={typed => keep({ ...draft, typed: draft.typed.with(index, typed) })}
          />
        ))}
        {isOpen && (
          <Button type="submit" look="primary" disabled={!reply}>
            Send answer
          </Button>
        )}
      </form>
      {answered && <footer>You replied: {answered}</footer>}
    </Card>
  )
}

interface QuestionProps {
  choice: AskQuestionChoice
  isOpen: boolean
  picked: readonly string[]
  typed: string
  onPick: (labels: readonly string[]) => void
  onType: (text: string) => void
}

function Question({ choice, isOpen, picked, typed, onPick, onType }: QuestionProps) {
  const { question, header, multiSelect, options } = choice
  const name = useId()
  const toggled = (label: string) =>
    picked.includes(label) ? picked.filter(each => each !== label) : [...picked, label]
  return (
    <fieldset disabled={!isOpen}>
      <legend>
        {header && <small>{header}</small>}
        {question}
      </legend>
      {options.map(({ label, description }) => (
        <label key={label} className="chat-ask-option">
          <input
            type={multiSelect ? 'checkbox' : 'radio'}
            name={name}
            checked={picked.includes(label)}
            onChange={() => onPick(multiSelect ? toggled(label) : [label])}
          />
          <span>
            {label}
            {description && <small>{description}</small>}
          </span>
          <Check />
        </label>
      ))}
      {isOpen && (
        <TextField
          label={`Another answer to: ${question}`}
          hidesLabel
          placeholder="Something else…"
          value={typed}
          onChange={event => onType(event.target.value)}
        />
      )}
    </fieldset>
  )
}
