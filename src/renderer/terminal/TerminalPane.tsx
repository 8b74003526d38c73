import { SquareTerminal, X } from 'lucide-react'
import { type KeyboardEvent, useReducer } from 'react'
import { EmptyState, IconButton } from '../ui'
import { TerminalSession } from './TerminalSession'
import { panelId, TerminalTabStrip, tabId } from './TerminalTabStrip'
import './terminal.css'
import { actionOfKey, changeTabs, firstTabs } from './terminalTabs'

export interface TerminalPaneProps {
  /** For new tabs. */
  projectPath: string | null
  active: boolean
  onHide: () => void
}

/** Its shells go on while it is hidden. */
export function TerminalPane({ projectPath, active, onHide }: TerminalPaneProps) {
  const [state, dispatch] = useReducer(changeTabs, projectPath, firstTabs)

  function takeKey(event: KeyboardEvent): void {
    const action = actionOfKey(event, state, projectPath)
    if (!action) return
    event.preventDefault()
    event.stopPropagation()
    // A key that is held a moment too long mustn't end one shell after the other.
    if (!event.repeat || action.type === 'select') dispatch(action)
  }

  return (
    <section
      className="terminal-pane"
      aria-label="Terminal"
      data-terminal-pane=""
      hidden={!active}
      onKeyDownCapture={takeKey}
    >
      <header>
        <TerminalTabStrip
          state={state}
          active={active}
          dispatch={dispatch}
          onNew={() => dispatch({ type: 'new', projectPath })}
        />
        <IconButton size="small" label="Hide terminal" icon={<X />} onClick={onHide} />
      </header>
      {state.tabs.map(({ number, projectPath }) => (
        <div
          key={number}
          className="terminal-panel"
          role="tabpanel"
          id={panelId(number)}
          aria-labelledby={tabId(number)}
          hidden={number !== state.selected}
        >
          <TerminalSession projectPath={projectPath} active={active && number === state.selected} />
        </div>
      ))}
      {state.tabs.length === 0 && (
        <EmptyState icon={<SquareTerminal />} title="No terminal is open">
          A new tab starts a shell in the project’s folder.
        </EmptyState>
      )}
    </section>
  )
}
