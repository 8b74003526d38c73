import { ArrowUp, Plus } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../IconButton'
import { Menu, MenuItem } from '../Menu'
import { CardFrame, type FrameProps } from './CardFrame'
import './promptComposer.css'
import { type Labelled, labelOf } from './labelOf'

export interface PromptComposerProps extends FrameProps {
  sources: Labelled[]
  models: Labelled[]
  placeholder?: string
  onSourceSelect?: (label: string) => void
  onSubmit?: (message: { prompt: string; model: string }) => void
}

export function PromptComposer({
  sources,
  models,
  placeholder = 'Write a message',
  onSourceSelect,
  onSubmit,
  ...frame
}: PromptComposerProps) {
  const modelLabels = models.length > 0 ? models.map(labelOf) : ['Nuvro 2.5']
  const [text, setText] = useState('')
  const [model, setModel] = useState(modelLabels[0]!)
  const prompt = text.trim()
  return (
    <CardFrame {...frame} density="quiet">
      <form
        className="ui-kit-composer"
        onSubmit={event => {
          event.preventDefault()
          if (!prompt) return
          onSubmit?.({ prompt, model })
          setText('')
        }}
      >
        <Menu trigger={<IconButton label="Add source" icon={<Plus />} />}>
          {sources.map(labelOf).map(label => (
            <MenuItem
              key={label}
              onSelect={() => {
                setText(`@${label} `)
                onSourceSelect?.(label)
              }}
            >
              {label}
            </MenuItem>
          ))}
        </Menu>
        <input
          type="text"
          aria-label="Prompt"
          placeholder={placeholder}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <select aria-label="Model" value={model} onChange={({ target }) => setModel(target.value)}>
          {modelLabels.map(label => (
            <option key={label}>{label}</option>
          ))}
        </select>
        <IconButton label="Send" type="submit" look="primary" icon={<ArrowUp />} disabled={!prompt} />
      </form>
    </CardFrame>
  )
}
