/** Connects an emulator to a new shell in the main process. */
import type { Terminal } from '@xterm/xterm'
import type { Bridge } from '../../../bridge/page'
import type { RouteEvents } from './eventRouter'
import { splitInput } from './splitInput'

/** Far below the limit at which the shell is paused, so that it never waits for an unreported rest. */
const ACKNOWLEDGE_EVERY = 32_768

export interface ShellConnection {
  bridge: Bridge
  /** A new id for the shell. */
  id: string
  route: RouteEvents
  terminal: Terminal
  projectPath: string | null
  /** The shell has exited, or didn't start. */
  onEnd: (end: ShellEnd) => void
}

export type ShellEnd = { exitCode: number } | { error: string }

/** Returns the function that stops the shell. */
export function connectShell({
  bridge,
  id,
  route,
  terminal,
  projectPath,
  onEnd,
}: ShellConnection): () => void {
  let isStopped = false
  let drawn = 0

  const unroute = route(id, event => {
    if (event.type === 'exit') return onEnd({ exitCode: event.exitCode })
    terminal.write(event.data, () => {
      drawn += event.data.length
      if (drawn < ACKNOWLEDGE_EVERY) return
      const length = drawn
      drawn = 0
      send(() => bridge.terminalAck({ id, length }))
    })
  })

  const started = bridge
    .terminalStart({ id, projectPath, cols: terminal.cols, rows: terminal.rows })
    .catch(() => ({ ok: false as const, error: 'Terminal could not start.' }))
    .then(answer => {
      if (!answer.ok && !isStopped) onEnd({ error: answer.error })
    })

  /** Input waits until the shell has started. Requests fail only for a closing window. */
  const send = (request: () => Promise<unknown>) => void started.then(request).catch(() => {})

  const listeners = [
    terminal.onData(text => {
      for (const data of splitInput(text)) send(() => bridge.terminalWrite({ id, data }))
    }),
    terminal.onResize(({ cols, rows }) => send(() => bridge.terminalResize({ id, cols, rows }))),
  ]

  return () => {
    isStopped = true
    unroute()
    for (const listener of listeners) listener.dispose()
    bridge.terminalStop({ id }).catch(() => {})
  }
}
