import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { messageOf } from '../errors'
import type { AgentPathEnv } from './agentPathEnv'
import { spawnTied } from './tiedChild'

export interface ProcessCaptureOptions {
  cwd?: string
  /** The child's whole environment. Add variables to a copy of the agent environment. */
  env?: NodeJS.ProcessEnv
  /** Written to the child's standard input, which is closed either way. */
  input?: string
  timeoutMs?: number
  /** How long after the stop signal of the time-out the child is killed; 0 leaves it to end by itself. */
  forceKillAfterMs?: number
  /** How many characters are kept of each output stream, the newest ones. */
  maxOutput?: number
  /** For a long run: neither it nor what it starts can outlive this process. */
  isTied?: boolean
  /** For a caller that may have to end it early. */
  onChild?: (child: ChildProcess) => void
}

export interface ProcessCapture {
  /** The child exited with status 0, in time. */
  ok: boolean
  /** Null when the child never started or a signal ended it. */
  status: number | null
  /** The signal that ended it. */
  signal?: NodeJS.Signals
  stdout: string
  stderr: string
  /** Why the child didn't start or was stopped. Empty after any exit of its own. */
  error: string
  timedOut: boolean
  durationMs: number
}

export type RunProcessCapture = (
  command: string,
  args: string[],
  options?: ProcessCaptureOptions,
) => Promise<ProcessCapture>

export interface ProcessCaptureNeeds {
  agentPathEnv: AgentPathEnv
  defaultSpawnCwdAsync: (cwd?: string) => Promise<string>
}

/** A child that ended may leave its output open in the hands of another process, and a stopped one may not end. */
const LAST_OUTPUT_MS = 1000

/**
 * Runs a program to its end and answers every outcome of it with one record. Only a working folder that can't be
 * prepared is an error for the caller.
 */
export function createProcessCapture({
  agentPathEnv,
  defaultSpawnCwdAsync,
}: ProcessCaptureNeeds): RunProcessCapture {
  return async (command, args, options = {}) => {
    const { input, timeoutMs = 120_000, forceKillAfterMs = 0, maxOutput = 40_000 } = options
    const cwd = await defaultSpawnCwdAsync(options.cwd)
    const startedAt = performance.now()
    const outcome = (found: Partial<ProcessCapture>): ProcessCapture => ({
      ok: false,
      status: null,
      stdout: '',
      stderr: '',
      error: '',
      timedOut: false,
      durationMs: Math.round(performance.now() - startedAt),
      ...found,
    })

    let child: ChildProcess
    try {
      const spawnOptions = { cwd, env: options.env ?? agentPathEnv() }
      child = options.isTied
        ? spawnTied(command, args, spawnOptions).child
        : spawn(command, args, spawnOptions)
    } catch (error) {
      return outcome({ error: messageOf(error) })
    }
    options.onChild?.(child)

    return new Promise(resolve => {
      const stdout = keepNewest(child.stdout, maxOutput)
      const stderr = keepNewest(child.stderr, maxOutput)
      let timedOut = false
      let timer = setTimeout(stop, timeoutMs)

      function stop() {
        timedOut = true
        child.kill('SIGTERM')
        timer = setTimeout(() => {
          if (forceKillAfterMs > 0) child.kill('SIGKILL')
          answerSoon()
        }, forceKillAfterMs)
      }

      function answerSoon() {
        clearTimeout(timer)
        timer = setTimeout(answer, LAST_OUTPUT_MS)
      }

      function answer(startError?: string) {
        clearTimeout(timer)
        child.stdout?.destroy()
        child.stderr?.destroy()
        const { exitCode } = child
        const error = startError ?? (timedOut ? `${command} timed out after ${timeoutMs}ms` : '')
        resolve(
          outcome({
            ok: exitCode === 0 && !error,
            status: startError === undefined ? exitCode : null,
            ...(child.signalCode && { signal: child.signalCode }),
            stdout: stdout(),
            stderr: stderr(),
            error,
            timedOut,
          }),
        )
      }

      child.on('error', error => answer(error.message))
      child.on('exit', answerSoon)
      child.on('close', () => answer())
      // A child that ends without reading its input is no failure.
      child.stdin?.on('error', () => {})
      child.stdin?.end(input)
    })
  }
}

/**
 * Collects an output, and answers its newest characters when asked. Without a stream (no more file descriptors to make
 * one) there is no text either.
 */
export function keepNewest(stream: Readable | null, maxLength: number): () => string {
  let text = ''
  const newest = () => text.slice(Math.max(0, text.length - maxLength))
  stream?.setEncoding('utf8')
  stream?.on('data', (chunk: string) => {
    text += chunk
    // Not at every chunk: each cut copies everything that is kept.
    if (text.length > 2 * maxLength) text = newest()
  })
  return newest
}
