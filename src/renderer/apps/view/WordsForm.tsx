import { type ReactNode, useRef } from 'react'
import { LONGEST_REQUEST } from '../../../lib/apps/longestRequest'
import { Button, type ButtonProps, TextField } from '../../ui'

interface WordsFormProps {
  label: string
  icon: ReactNode
  example: string
  words: string
  /** `busy` also locks the field. */
  button: ButtonProps
  chips: readonly string[]
  onChange: (words: string) => void
  onChip: (words: string) => void
  onSend: (words: string) => void
}

/** A request in plain words, with examples to press. */
export function WordsForm({
  label,
  icon,
  example,
  words,
  button,
  chips,
  onChange,
  onChip,
  onSend,
}: WordsFormProps) {
  const field = useRef<HTMLInputElement>(null)
  function choose(chip: string): void {
    // The examples disappear, and Enter should send the chosen one.
    field.current?.focus()
    onChip(chip)
  }
  return (
    <>
      <form
        className="apps-words"
        onSubmit={event => {
          event.preventDefault()
          if (words.trim()) onSend(words.trim())
        }}
      >
        <TextField
          ref={field}
          label={label}
          hidesLabel
          icon={icon}
          placeholder={`e.g. ${example}`}
          maxLength={LONGEST_REQUEST}
          value={words}
          // Read-only, as disabling it would remove the focus.
          readOnly={button.busy}
          aria-disabled={button.busy}
          onChange={event => onChange(event.target.value)}
        />
        <Button type="submit" disabled={!words.trim()} {...button} />
      </form>
      {chips.length > 0 && !button.busy && (
        <div className="apps-row">
          {chips.map(chip => (
            <button key={chip} type="button" className="apps-chip" onClick={() => choose(chip)}>
              {chip}
            </button>
          ))}
        </div>
      )}
    </>
  )
}
