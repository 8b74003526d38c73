import { type KeyboardEvent, useEffect, useRef } from 'react'
import { PanelCloseTabButton, PanelNewTabButton, PanelTab } from '../frame'
import { isFull, type TabAction, type TerminalTabs } from './terminalTabs'

export interface TerminalTabStripProps {
  state: TerminalTabs
  active: boolean
  dispatch: (action: TabAction) => void
  onNew: () => void
}

export const tabId = (number: number) => `terminal-tab-${number}`
export const panelId = (number: number) => `terminal-panel-${number}`

export function TerminalTabStrip({ state, active, dispatch, onNew }: TerminalTabStripProps) {
  const { tabs, selected } = state
  const newButton = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    if (active && selected === null) newButton.current?.focus()
  }, [active, selected])

  return (
    <>
      {/* A tab list may contain only tabs, but each tab here is next to its close button. */}
      <span
        role="tablist"
        aria-label="Terminal sessions"
        aria-owns={tabs.map(({ number }) => tabId(number)).join(' ')}
      />
      <div className="terminal-tabs">
        {tabs.map(({ number, projectPath }) => {
          const label = `Terminal ${number}`
          const isSelected = number === selected
          const close = () => dispatch({ type: 'close', number })
          return (
            <PanelTab
              key={number}
              active={isSelected}
              // Otherwise, the middle button would start scrolling the strip.
              onMouseDown={event => event.button === 1 && event.preventDefault()}
              onAuxClick={({ button }) => button === 1 && close()}
            >
              <button
                type="button"
                role="tab"
                id={tabId(number)}
                aria-controls={panelId(number)}
                aria-selected={isSelected}
                tabIndex={isSelected ? 0 : -1}
                title={projectPath ?? label}
                onClick={() => dispatch({ type: 'select', number })}
                onKeyDown={moveFocus}
              >
                <span>{label}</span>
              </button>
              <PanelCloseTabButton
                aria-label={`Close ${label}`}
                tabIndex={isSelected ? 0 : -1}
                onClick={close}
              />
            </PanelTab>
          )
        })}
      </div>
      <PanelNewTabButton
        ref={newButton}
        label="New terminal tab"
        title={isFull(state) ? 'Terminal tab limit reached' : 'New terminal tab'}
        disabled={isFull(state)}
        onClick={onNew}
      />
    </>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const strip = event.currentTarget.closest('.terminal-tabs')!
  const tabs = [...strip.querySelectorAll<HTMLElement>('[role="tab"]')]
  const at = tabs.indexOf(event.currentTarget)
  const to = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: -1 }[event.key]
  if (at < 0 || to === undefined) return
  event.preventDefault()
  tabs.at(to % tabs.length)?.focus()
}
