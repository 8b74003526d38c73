import { Search } from 'lucide-react'
import { useState } from 'react'
import { TextField } from '../TextField'
import { CardFrame, type FrameProps } from './CardFrame'
import { type Labelled, labelOf } from './labelOf'

export interface CommandSearchProps<Command extends Labelled> extends FrameProps {
  commands: Command[]
  placeholder?: string
  emptyState?: string
  onCommand?: (command: Command) => void
}

export function CommandSearch<Command extends Labelled>({
  commands,
  placeholder = 'Search workspace',
  emptyState = 'No matching commands',
  onCommand,
  ...frame
}: CommandSearchProps<Command>) {
  const [text, setText] = useState('')
  const matching = commands.filter(command => labelOf(command).toLowerCase().includes(text.toLowerCase()))
  return (
    <CardFrame {...frame}>
      <TextField
        type="search"
        label="Search workspace"
        hidesLabel
        icon={<Search />}
        placeholder={placeholder}
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      {matching.length === 0 && <p role="status">{emptyState}</p>}
      <div className="ui-kit-list">
        {matching.map(command => (
          <button
            key={labelOf(command)}
            type="button"
            className="ui-kit-item"
            onClick={() => onCommand?.(command)}
          >
            {labelOf(command)}
          </button>
        ))}
      </div>
    </CardFrame>
  )
}
