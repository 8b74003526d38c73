/**
 * Runs what a model asks for, within a time limit. A command that runs out of time, or is still running at a quit, ends
 * with all that it has started. One that ends by itself may leave a server behind, which is why it is no tied child.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { messageOf } from '../../base/errors'
import { runsOnWindows } from '../../base/machine'
import { sendSignal } from '../../base/process/sendSignal'

const SHORTEST_LIMIT_MS = 1000

/** What it left behind may keep its output open for ever. */
const LAST_OUTPUT_MS = 500

export interface CommandOptions {
  cwd: string
  env: NodeJS.ProcessEnv
  timeoutMs: number
  /** How many characters are kept of each output, from its beginning. */
  keep: number
  /** The command is a line for the system's shell. */
  shell?: boolean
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
  const running = new Set<ChildProcess>()

  const runCommand: RunCommand = async (command, args, { timeoutMs, keep, ...place }) => {
    const run: CommandRun = { stdout: '', stderr: '', status: null, timedOut: false, error: '' }
    const collect = (stream: Readable | null, name: 'stdout' | 'stderr') =>
      stream?.setEncoding('utf8').on('data', (text: string) => {
        run[name] += text.slice(0, keep - run[name].length)
      })
    let child: ChildProcess
    try {
      child = spawn(command, args, { ...place, detached: !runsOnWindows, stdio: ['ignore', 'pipe', 'pipe'] })
    } catch (error) {
      return { ...run, error: messageOf(error) }
    }
    running.add(child)
    collect(child.stdout, 'stdout')
    collect(child.stderr, 'stderr')

    return new Promise(resolve => {
      let timer = setTimeout(
        () => {
          killGroup(child)
          settle({ timedOut: true })
        },
        Math.max(SHORTEST_LIMIT_MS, timeoutMs),
      )
      function settle(end: Partial<CommandRun>): void {
        clearTimeout(timer)
        running.delete(child)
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

  return { runCommand, endCommands: () => running.forEach(killGroup) }
}

function killGroup(child: ChildProcess): void {
  if (!child.pid || !sendSignal(-child.pid, 'SIGKILL')) child.kill('SIGKILL')
}
