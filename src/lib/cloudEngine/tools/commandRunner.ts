/**
 * Runs what a model asks for, within a time limit. A command that runs out of time, or is still running when its turn or
 * the application ends, ends with all that it has started. One that ends by itself may leave a server behind.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { messageOf } from '../../base/errors'
import { sendSignal } from '../../base/process/sendSignal'
import { type Tied, tie } from '../../base/process/tiedChild'

const SHORTEST_LIMIT_MS = 1000

/** A program left behind may keep the output open for ever. */
const LAST_OUTPUT_MS = 500

export interface CommandOptions {
  cwd: string
  env: NodeJS.ProcessEnv
  timeoutMs: number
  /** How many characters are kept of each output, from its beginning. */
  keep: number
  /** The command is a line for the system's shell. */
  shell?: boolean
  /** Ends the command, or keeps it from starting. */
  stopped?: AbortSignal
}

export interface CommandRun {
  stdout: string
  stderr: string
  /** Null when it never started or a signal ended it. */
  status: number | null
  timedOut: boolean
  /** Why it didn't start; else empty. */
  error: string
}

export type RunCommand = (command: string, args: string[], options: CommandOptions) => Promise<CommandRun>

export function createCommandRunner() {
  const running = new Set<Tied<ChildProcess>>()

  const runCommand: RunCommand = async (
    command,
    args,
    { timeoutMs, keep, env, stopped, ...spawnOptions },
  ) => {
    const run: CommandRun = { stdout: '', stderr: '', status: null, timedOut: false, error: '' }
    if (stopped?.aborted) return { ...run, error: 'The turn has ended.' }
    const collect = (stream: Readable | null, name: 'stdout' | 'stderr') =>
      stream?.setEncoding('utf8').on('data', (text: string) => {
        run[name] += text.slice(0, keep - run[name].length)
      })
    let tied: Tied<ChildProcess>
    try {
      tied = tie(
        mark =>
          spawn(command, args, {
            ...spawnOptions,
            env: { ...env, ...mark },
            detached: true,
            stdio: ['ignore', 'pipe', 'pipe'],
          }),
        { graceMs: 0 },
      )
    } catch (error) {
      return { ...run, error: messageOf(error) }
    }
    const { child } = tied
    const stop = () => kill(tied)
    running.add(tied)
    stopped?.addEventListener('abort', stop)
    collect(child.stdout, 'stdout')
    collect(child.stderr, 'stderr')

    return new Promise(resolve => {
      let timer = setTimeout(
        () => {
          kill(tied)
          settle({ timedOut: true })
        },
        Math.max(SHORTEST_LIMIT_MS, timeoutMs),
      )
      function settle(end: Partial<CommandRun>): void {
        clearTimeout(timer)
        running.delete(tied)
        stopped?.removeEventListener('abort', stop)
        tied.release()
        resolve({ ...run, ...end })
      }
      child.on('error', error => settle({ error: error.message }))
      child.on('exit', status => {
        clearTimeout(timer)
        timer = setTimeout(settle, LAST_OUTPUT_MS, { status })
      })
      child.on('close', status => settle({ status }))
    })
  }

  return { runCommand, endCommands: () => running.forEach(kill) }
}

/** Its group goes at once; the keeper finds those who have left that. */
function kill({ child, end }: Tied<ChildProcess>): void {
  void end()
  if (!child.pid || !sendSignal(-child.pid, 'SIGKILL')) child.kill('SIGKILL')
}
