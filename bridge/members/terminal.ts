import type { Outcome } from '../../src/types'
import { event, request } from '../kinds'

/** Nothing, unless the request itself is refused. */
// biome-ignore lint/suspicious/noConfusingVoidType: it is what a handler returns
type Taken = void | { ok: false; error: string }

/** Terminal tabs. The page names each terminal and tells how much output it has drawn. */
export const terminal = {
  terminalStart: request<
    { id: string; projectPath: string | null; cols: number; rows: number },
    Outcome<{ cwd: string }>
  >(),
  terminalWrite: request<{ id: string; data: string }, Taken>(),
  terminalResize: request<{ id: string; cols: number; rows: number }, Taken>(),
  terminalAck: request<{ id: string; length: number }, Taken>(),
  /** What runs in the terminal and would end with it. Nothing while the shell waits for a command. */
  terminalProgram: request<{ id: string }, Outcome<{ program?: string }>>(),
  terminalStop: request<{ id: string }, Taken>(),
  onTerminalEvent: event<
    { id: string } & ({ type: 'data'; data: string } | { type: 'exit'; exitCode: number })
  >(),
}
