import type { Terminal } from '@xterm/xterm'
import { useEffect, useRef, useState } from 'react'
import { writesCharacter } from '../chat/composer/writesCharacter'
import { perWindow, useWorkbench } from '../frame'
import { Button, useStableCallback } from '../ui'
import { connectShell, type ShellEnd } from './connectShell'
import { createEventRouter } from './eventRouter'

const routerOf = perWindow(({ bridge }) => createEventRouter(bridge))

export interface TerminalSessionProps {
  projectPath: string | null
  active: boolean
  /** Called with the id of each new shell. */
  onShell: (id: string) => void
}

/** One shell. Its output stays readable after it has ended. */
export function TerminalSession(props: TerminalSessionProps) {
  const [attempt, setAttempt] = useState(0)
  return <Shell key={attempt} {...props} onRestart={() => setAttempt(attempt + 1)} />
}

function Shell({
  projectPath,
  active,
  onShell,
  onRestart,
}: TerminalSessionProps & { onRestart: () => void }) {
  const workbench = useWorkbench()
  const holder = useRef<HTMLDivElement>(null)
  const [terminal, setTerminal] = useState<Terminal>()
  const [end, setEnd] = useState<ShellEnd>()

  const tellShell = useStableCallback(onShell)
  /** Text typed before the emulator has loaded. */
  const typedAhead = useRef('')

  useEffect(() => {
    const shown = new AbortController()
    // Loaded only now, as the emulator is large and many people never open it.
    import('./emulator')
      .then(({ openEmulator }) => {
        if (shown.signal.aborted || !holder.current) return
        const { terminal, close } = openEmulator(holder.current)
        const route = routerOf(workbench)
        const id = crypto.randomUUID()
        const { bridge } = workbench
        const stop = connectShell({ bridge, id, route, terminal, projectPath, onEnd: setEnd })
        tellShell(id)
        terminal.input(typedAhead.current)
        if (document.activeElement === holder.current) terminal.focus()
        shown.signal.addEventListener('abort', () => {
          stop()
          close()
        })
        setTerminal(terminal)
      })
      .catch(() => setEnd({ error: 'Terminal could not open.' }))
    return () => shown.abort()
  }, [workbench, projectPath, tellShell])

  useEffect(() => {
    if (!active) return
    // Otherwise, the first letters of a command would go to the chat.
    if (terminal) terminal.focus()
    else holder.current!.focus()
  }, [active, terminal])

  return (
    <>
      <div
        className="terminal-screen"
        // The emulator sends Tab to the shell. Once that has ended, Tab must reach the button below.
        onKeyDownCapture={event => {
          if (end && event.key === 'Tab') event.stopPropagation()
          if (terminal || end) return
          if (event.key === 'Enter') typedAhead.current += '\r'
          else if (writesCharacter(event)) typedAhead.current += event.key
        }}
      >
        <div ref={holder} tabIndex={terminal ? undefined : -1} />
      </div>
      {end && (
        <div className="terminal-end" role={'error' in end ? 'alert' : 'status'}>
          <span>{wordsFor(end)}</span>
          <Button size="small" onClick={onRestart}>
            {'error' in end ? 'Try again' : 'Start again'}
          </Button>
        </div>
      )}
    </>
  )
}

function wordsFor(end: ShellEnd): string {
  if ('error' in end) return end.error
  return end.exitCode === 0 ? 'The shell has ended.' : `The shell has ended with code ${end.exitCode}.`
}
