import { useState } from 'react'
import { Button } from '../Button'
import { TextField } from '../TextField'
import { CardFrame, type FrameProps } from './CardFrame'
import './selectionActions.css'
import { type Labelled, labelOf } from './labelOf'

export interface SelectionActionsProps extends FrameProps {
  text: string
  /** The whole text when it is missing, or isn't part of the text. */
  selection?: string
  actions: Labelled[]
  onAction?: (request: { id: string; instruction: string; selection: string }) => void
}

export function SelectionActions({ text, selection, actions, onAction, ...frame }: SelectionActionsProps) {
  const [instruction, setInstruction] = useState('')
  const marked = selection && text.includes(selection) ? selection : text
  const start = text.indexOf(marked)
  return (
    <CardFrame {...frame}>
      <div className="ui-kit-selection">
        {text.slice(0, start)}
        <mark>{marked}</mark>
        {text.slice(start + marked.length)}
      </div>
      <TextField
        label="Describe edits"
        hidesLabel
        placeholder="Describe edits"
        value={instruction}
        onChange={({ target }) => setInstruction(target.value)}
      />
      <footer className="ui-kit-footer">
        {actions.map(action => {
          const id = typeof action === 'string' ? action : (action.id ?? labelOf(action))
          return (
            <Button key={id} onClick={() => onAction?.({ id, instruction, selection: marked })}>
              {labelOf(action)}
            </Button>
          )
        })}
      </footer>
    </CardFrame>
  )
}
