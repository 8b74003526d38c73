import { ChevronDown, ChevronUp, Search, X } from 'lucide-react'
import type { KeyboardEvent, Ref } from 'react'
import { IconButton } from './IconButton'
import './bar.css'

export interface FindBarProps {
  /** What is searched. */
  label: string
  text: string
  /** `ordinal` counts from 1. Nothing while there is no answer. */
  result?: { ordinal: number; matches: number } | null
  field: Ref<HTMLInputElement>
  onText: (text: string) => void
  onStep: (forward: boolean) => void
  onClose: () => void
}

export function FindBar({ label, text, result, field, onText, onStep, onClose }: FindBarProps) {
  function takeKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') onStep(!event.shiftKey)
    else if (event.key === 'Escape') onClose()
    else return
    event.preventDefault()
  }

  return (
    <search className="ui-bar">
      <Search />
      <input
        ref={field}
        aria-label={label}
        placeholder={label}
        spellCheck={false}
        value={text}
        onChange={({ target }) => onText(target.value)}
        onKeyDown={takeKey}
      />
      <output>
        {text && result && (result.matches > 0 ? `${result.ordinal} of ${result.matches}` : 'No matches')}
      </output>
      <IconButton
        size="small"
        label="Previous match"
        icon={<ChevronUp />}
        disabled={!text}
        onClick={() => onStep(false)}
      />
      <IconButton
        size="small"
        label="Next match"
        icon={<ChevronDown />}
        disabled={!text}
        onClick={() => onStep(true)}
      />
      <IconButton size="small" label="Close find" icon={<X />} onClick={onClose} />
    </search>
  )
}
