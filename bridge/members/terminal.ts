import type { Outcome } from '../../src/types'
import { event, request } from '../kinds'

/** Terminal tabs. The page names each terminal and tells how much output it has drawn. */
export const terminal = {
  terminalStart: request<
    { id: string; projectPath: string; cols: number; rows: number },
    Outcome<{ cwd: string }>
  >(),
  terminalWrite: request<{ id: string; data: string }, void>(),
  terminalResize: request<{ id: string; cols: number; rows: number }, void>(),
  terminalAck: request<{ id: string; length: number }, void>(),
  terminalStop: request<{ id: string }, void>(),
  onTerminalEvent: event<
    { id: string } & ({ type: 'data'; data: string } | { type: 'exit'; exitCode: number })
  >(),
}
