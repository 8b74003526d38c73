import type { Outcome } from '../../src/types'
import { event, request } from '../kinds'

/** The answer to a request: nothing, unless it is refused. */
// biome-ignore lint/suspicious/noConfusingVoidType: it is what a handler returns
type Taken = void | { ok: false; error: string }

/** Terminal tabs. The page gives each terminal its id, and reports how much output it has drawn. */
export const terminal = {
  terminalStart: request<
    { id: string; projectPath: string | null; cols: number; rows: number },
    Outcome<{ cwd: string }>
  >(),
  terminalWrite: request<{ id: string; data: string }, Taken>(),
  terminalResize: request<{ id: string; cols: number; rows: number }, Taken>(),
  terminalAck: request<{ id: string; length: number }, Taken>(),
  /**
   * Returns the program that runs in the terminal and would end with it. Undefined while the shell waits for a command.
   */
  terminalProgram: request<{ id: string }, Outcome<{ program?: string }>>(),
  terminalStop: request<{ id: string }, Taken>(),
  onTerminalEvent: event<
    { id: string } & ({ type: 'data'; data: string } | { type: 'exit'; exitCode: number })
  >(),
}
