import { useId, useState } from 'react'
import { Button } from '../Button'
import './approvalCheckpoint.css'
import { CardFrame, type FrameProps } from './CardFrame'

export interface ApprovalCheckpointProps extends FrameProps {
  question: string
  choices: { id: string; title: string; detail?: string }[]
  confirmLabel?: string
  /** For a choice both are its id; for the person's own words the id is `freeform`. */
  onConfirm?: (answer: { id: string; value: string }) => void
}

const FREEFORM = 'freeform'

export function ApprovalCheckpoint({
  question,
  choices,
  confirmLabel = 'Confirm',
  onConfirm,
  ...frame
}: ApprovalCheckpointProps) {
  const group = useId()
  const [chosen, setChosen] = useState<string>()
  const [text, setText] = useState('')
  const radio = (id: string) => ({
    type: 'radio',
    name: group,
    checked: chosen === id,
    onChange: () => setChosen(id),
  })
  return (
    <CardFrame {...frame}>
      <form
        className="ui-kit-choices"
        onSubmit={event => {
          event.preventDefault()
          if (chosen) onConfirm?.({ id: chosen, value: chosen === FREEFORM ? text : chosen })
        }}
      >
        <fieldset>
          <legend className="ui-kit-title">{question}</legend>
          {choices.map(({ id, title, detail }) => (
            <label key={id}>
              <input {...radio(id)} />
              <span>
                {title}
                {detail && <small>{detail}</small>}
              </span>
            </label>
          ))}
          <div className="ui-kit-freeform">
            <input {...radio(FREEFORM)} aria-label="Use my own words" disabled={!text.trim()} />
            <input
              type="text"
              aria-label="Something else"
              placeholder="Something else"
              value={text}
              onChange={({ target }) => {
                setText(target.value)
                setChosen(target.value.trim() ? FREEFORM : undefined)
              }}
            />
          </div>
        </fieldset>
        <footer className="ui-kit-footer">
          <Button type="submit" look="primary" disabled={!chosen}>
            {confirmLabel}
          </Button>
        </footer>
      </form>
    </CardFrame>
  )
}
