import { useEffect, useRef } from 'react'
import { Button } from '../../../ui'
import '../../../ui/float.css'
import './skillMenu.css'
import { type SlashCommand, sentenceCaseLine } from './slashCommands'
import { skillRowId } from './useSkillMenu'

export interface SkillMenuProps {
  /** For the text box, which keeps the focus and names the highlighted row by it. */
  id: string
  commands: readonly SlashCommand[]
  isLoading: boolean
  error?: string
  onRetry: () => void
  activeIndex: number
  onActiveIndexChange: (index: number) => void
  onSelect: (command: SlashCommand) => void
}

export default function SkillMenu(props: SkillMenuProps) {
  const { id, commands, isLoading, error, onRetry, activeIndex, onActiveIndexChange, onSelect } = props
  const activeRow = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (activeIndex >= 0) activeRow.current?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whatever is pressed here, the text box keeps the focus
    <div
      className="ui-float chat-skill-menu"
      data-native-page-overlay=""
      onMouseDown={event => event.preventDefault()}
    >
      <div role="listbox" id={id} aria-label="Skills and commands">
        {commands.map((command, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the text box takes the keys
          <div
            key={command.name}
            role="option"
            id={skillRowId(id, index)}
            ref={index === activeIndex ? activeRow : undefined}
            aria-selected={index === activeIndex}
            tabIndex={-1}
            onPointerMove={() => onActiveIndexChange(index)}
            onClick={() => onSelect(command)}
          >
            <span>/{command.name}</span>
            {command.description && <small>{sentenceCaseLine(command.description)}</small>}
          </div>
        ))}
      </div>
      {error ? (
        <p role="alert">
          {error}
          <Button size="small" onClick={onRetry}>
            Retry
          </Button>
        </p>
      ) : isLoading ? (
        <p role="status">Loading skills…</p>
      ) : (
        commands.length === 0 && <p role="status">No matching skills or commands.</p>
      )}
    </div>
  )
}
