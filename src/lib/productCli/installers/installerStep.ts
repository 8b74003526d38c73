import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { sendSignal } from '../../base/process/sendSignal'

export interface InstallerStep {
  ok: boolean
  /** Null when the shell never started. */
  exitCode: number | null
  /** Both streams, in the order in which they came. */
  output: string
  timedOut: boolean
}

export interface InstallerStepOptions {
  loginShell: boolean
  cwd: string
  env: NodeJS.ProcessEnv
  timeoutMs: number
  onOutput: (text: string) => void
}

/** How long a step may take to end after the stop signal. */
const GRACE_MS = 2000
/** What a step started may outlive it and keep its output open. */
const LAST_OUTPUT_MS = 1000

/** Runs one shell command of an installer. Whatever happens is an answer. */
export function runShellForBootstrap(command: string, options: InstallerStepOptions): Promise<InstallerStep> {
  const { loginShell, cwd, env, timeoutMs, onOutput } = options
  const child = spawn('/bin/bash', [loginShell ? '-lc' : '-c', command], {
    cwd,
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    // A group of its own: a download or a script that hangs is ended together with the shell.
    detached: true,
  })

  return new Promise(resolve => {
    let output = ''
    let timedOut = false
    let timer = setTimeout(stop, timeoutMs)

    function hear(text: string) {
      output += text
      onOutput(text)
    }

    function stop() {
      timedOut = true
      hear(`\nStopped after ${Math.round(timeoutMs / 1000)} s.\n`)
      signalGroup(child.pid, 'SIGTERM')
      timer = setTimeout(() => {
        signalGroup(child.pid, 'SIGKILL')
        timer = setTimeout(answer, LAST_OUTPUT_MS)
      }, GRACE_MS)
    }

    function answer() {
      clearTimeout(timer)
      child.stdout.destroy()
      child.stderr.destroy()
      const exitCode = child.exitCode ?? (child.signalCode && 128 + constants.signals[child.signalCode])
      resolve({ ok: exitCode === 0 && !timedOut, exitCode, output, timedOut })
    }

    child.stdout.setEncoding('utf8').on('data', hear)
    child.stderr.setEncoding('utf8').on('data', hear)
    child.on('error', error => {
      hear(`${error.message}\n`)
      answer()
    })
    child.on('exit', () => {
      if (timedOut) return
      clearTimeout(timer)
      timer = setTimeout(answer, LAST_OUTPUT_MS)
    })
    child.on('close', answer)
  })
}

function signalGroup(leader: number | undefined, signal: NodeJS.Signals) {
  if (leader) sendSignal(-leader, signal)
}
