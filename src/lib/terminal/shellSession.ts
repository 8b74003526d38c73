/** One login shell in a pseudo-terminal. It is paused while its output is far ahead of what the window has drawn. */
import { basename } from 'node:path'
import type { spawn } from '@lydell/node-pty'
import { runsOnWindows } from '../base/machine'
import { processCommandLine } from '../base/process/processIdentity'
import { descendantPids, readProcessTable } from '../base/process/processTable'
import { tie } from '../base/process/tiedChild'
import { ellipsize } from '../base/text/plainText'
import { terminalLimits } from './limits'
import { loginShell, TERMINAL_NAME } from './loginShell'
import { createInputQueue, readRestBeforeClosing } from './ptyRepairs'

const LONGEST_NAME = 60

export interface ShellSessionOptions {
  cwd: string
  env: NodeJS.ProcessEnv
  cols: number
  rows: number
  onData: (data: string) => void
  onExit: (exitCode: number) => void
}

export interface ShellSession {
  write(data: string): void
  resize(cols: number, rows: number): void
  acknowledge(length: number): void
  /** The name of the running program. Undefined while the shell waits for a command. */
  program(): Promise<string | undefined>
  /** Ends the shell with everything that it has started. No events follow. */
  end(): void
}

export function startShellSession(
  spawnPty: typeof spawn,
  { cwd, cols, rows, onData, onExit, ...options }: ShellSessionOptions,
): ShellSession {
  const { command, args, env } = loginShell(options.env)
  const tied = tie(mark =>
    spawnPty(command, args, { name: TERMINAL_NAME, cwd, cols, rows, env: { ...env, ...mark } }),
  )
  const pty = tied.child
  if (!runsOnWindows) readRestBeforeClosing(pty)
  let unacknowledged = 0
  let isPaused = false
  let hasExited = false

  const listeners = [
    pty.onData(data => {
      unacknowledged += data.length
      if (!isPaused && unacknowledged >= terminalLimits.pauseAt) {
        isPaused = true
        pty.pause()
      }
      onData(data)
    }),
    pty.onExit(({ exitCode }) => {
      hasExited = true
      onExit(exitCode)
    }),
  ]

  return {
    write: runsOnWindows ? data => pty.write(data) : createInputQueue(pty),

    resize: (cols, rows) => unlessGone(() => pty.resize(cols, rows)),

    acknowledge(length) {
      unacknowledged = Math.max(0, unacknowledged - length)
      if (isPaused && unacknowledged < terminalLimits.resumeBelow) {
        isPaused = false
        pty.resume()
      }
    },

    async program() {
      const table = await readProcessTable()
      const [first] = table ? descendantPids(pty.pid, table) : []
      if (hasExited || first === undefined) return undefined
      if (pty.process && basename(pty.process) !== basename(command)) return pty.process
      // The foreground process is the shell itself, or a shell that runs a script.
      return ellipsize((await processCommandLine(first)) || 'a program', LONGEST_NAME)
    },

    end() {
      for (const listener of listeners) listener.dispose()
      if (!hasExited) {
        // On a Mac, a program can't end while its output hasn't been read.
        pty.resume()
        // On a hang-up, a shell saves its history and exits; it ignores the keeper's first signal.
        unlessGone(() => pty.kill())
      }
      void tied.end()
    },
  }
}

function unlessGone(act: () => void): void {
  try {
    act()
  } catch {
    // The shell has exited already, which will be reported.
  }
}
