import { useState } from 'react'
import { clockTime } from '../../../lib/base/text/timeTexts'
import { Button } from '../Button'
import { TextField } from '../TextField'
import { CardFrame, type FrameProps } from './CardFrame'
import './emptyStart.css'
import { Facts } from './Facts'

export interface Thought {
  id: string
  text: string
  keptAt: string
}

export interface QuickCaptureProps extends FrameProps {
  title: string
  placeholder?: string
  keepLabel?: string
  countLabel?: string
  /** Those that are there from the start. */
  thoughts?: Thought[]
  onKeep?: (thought: Thought) => void
}

/** Takes a thought down before it is gone. The newest stands first. */
export function QuickCapture({
  title,
  placeholder = 'Type it and press Enter',
  keepLabel = 'Keep',
  countLabel = 'Kept today',
  thoughts: initialThoughts = [],
  onKeep,
  ...frame
}: QuickCaptureProps) {
  const [text, setText] = useState('')
  const [thoughts, setThoughts] = useState(initialThoughts)
  const [nextNumber, setNextNumber] = useState(1)
  const trimmed = text.trim()

  function keep() {
    if (!trimmed) return
    const thought = { id: `kept-${nextNumber}`, text: trimmed, keptAt: clockTime() }
    setNextNumber(nextNumber + 1)
    setThoughts([thought, ...thoughts])
    setText('')
    onKeep?.(thought)
  }

  return (
    <CardFrame {...frame}>
      <h3 className="ui-kit-title">{title}</h3>
      <form
        className="ui-kit-start"
        onSubmit={event => {
          event.preventDefault()
          keep()
        }}
      >
        <TextField
          className="ui-kit-grow"
          label={title}
          hidesLabel
          placeholder={placeholder}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button type="submit" disabled={!trimmed}>
          {keepLabel}
        </Button>
      </form>
      <ul aria-live="polite">
        {thoughts.map(({ id, text, keptAt }) => (
          <li
            key={id}
            className="ui-kit-item"
            data-settle={initialThoughts.some(old => old.id === id) ? undefined : 'odd'}
          >
            <span className="ui-kit-grow">{text}</span>
            <span className="ui-kit-quiet">{keptAt}</span>
          </li>
        ))}
      </ul>
      <Facts facts={[{ label: countLabel, value: thoughts.length }]} />
    </CardFrame>
  )
}
