import { SquareTerminal, X } from 'lucide-react'
import { type KeyboardEvent, useReducer, useRef, useState } from 'react'
import { useWorkbench } from '../frame'
import { EmptyState, IconButton } from '../ui'
import { EndProgramQuestion, type RunningTerminal } from './EndProgramQuestion'
import { TerminalSession } from './TerminalSession'
import { panelId, TerminalTabStrip, tabId } from './TerminalTabStrip'
import './terminal.css'
import { actionOfKey, changeTabs, firstTabs, type TabAction } from './terminalTabs'

export interface TerminalPaneProps {
  /** The folder for new tabs. */
  projectPath: string | null
  active: boolean
  onHide: () => void
}

/** Shells keep running while it is hidden. */
export function TerminalPane({ projectPath, active, onHide }: TerminalPaneProps) {
  const { bridge } = useWorkbench()
  const [state, change] = useReducer(changeTabs, projectPath, firstTabs)
  const [closing, setClosing] = useState<RunningTerminal>()
  /** The main process's id for each tab's shell. */
  const shells = useRef(new Map<number, string>())

  function dispatch(action: TabAction): void {
    if (action.type === 'close') void close(action.number)
    else change(action)
  }

  /** Asks first if this ends a program. */
  async function close(number: number): Promise<void> {
    const id = shells.current.get(number)
    const answer = id ? await bridge.terminalProgram({ id }).catch(() => undefined) : undefined
    const program = answer?.ok && answer.program
    if (program) setClosing({ number, program })
    else change({ type: 'close', number })
  }

  function takeKey(event: KeyboardEvent): void {
    const action = actionOfKey(event, state, projectPath)
    if (!action) return
    event.preventDefault()
    event.stopPropagation()
    // Holding a key a little too long must not end one shell after another.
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
          <TerminalSession
            projectPath={projectPath}
            active={active && number === state.selected}
            onShell={id => shells.current.set(number, id)}
          />
        </div>
      ))}
      <EndProgramQuestion
        of={closing}
        onCancel={() => setClosing(undefined)}
        onConfirm={number => {
          setClosing(undefined)
          change({ type: 'close', number })
        }}
      />
      {state.tabs.length === 0 && (
        <EmptyState icon={<SquareTerminal />} title="No terminal is open">
          A new tab starts a shell in the project’s folder.
        </EmptyState>
      )}
    </section>
  )
}
