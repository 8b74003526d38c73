/** One run of an engine's own sign-in command. It has no time limit: the person may take long in their browser. */
import { type ChildProcess, spawn } from 'node:child_process'
import { messageOf } from '../../base/errors'

const LONGEST_OUTPUT = 6000
const LONGEST_SUMMARY = 500
const FIRST_WORDS_MS = 2500
/** A browser that the program has opened may hold its output open. */
const LAST_OUTPUT_MS = 500

export interface LoginCommand {
  program: string
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
  /** How a failure without words calls it. */
  name: string
  /** Once its output matches, the person can go on. */
  prompt: RegExp
  onDone: () => void
}

export type LoginRun = ReturnType<typeof startLoginRun>

export function startLoginRun({ program, args, cwd, env, name, prompt, onDone }: LoginCommand) {
  const printed = { stdout: '', stderr: '' }
  let outcome: { status: number | null; error: string | null } | undefined
  let child: ChildProcess | undefined
  let stopWaiting = () => {}
  const firstWords = new Promise<void>(resolve => {
    stopWaiting = resolve
    setTimeout(resolve, FIRST_WORDS_MS).unref()
  })

  const output = () => (printed.stdout + printed.stderr).replaceAll('\r', '').trim()

  function finish(status: number | null, error: string | null): void {
    if (outcome) return
    outcome = { status, error }
    onDone()
    stopWaiting()
  }

  function exited(status: number | null): void {
    const summary = output().split('\n')[0]!.trim().slice(0, LONGEST_SUMMARY)
    finish(status, status === 0 ? null : summary || `${name} exited ${status}`)
  }

  try {
    // Not `spawnTied`: its end would also end the browser that the program has opened.
    child = spawn(program, args, { cwd, env, stdio: ['ignore', 'pipe', 'pipe'] })
    child.on('error', error => finish(null, error.message))
    child.on('close', exited)
    child.on('exit', status => setTimeout(exited, LAST_OUTPUT_MS, status).unref())
    for (const stream of ['stdout', 'stderr'] as const)
      child[stream]?.setEncoding('utf8').on('data', (text: string) => {
        if (outcome) return
        printed[stream] += text
        // The link or the code often follows its announcement in a piece of its own.
        if (prompt.test(output())) setTimeout(stopWaiting, 100).unref()
      })
  } catch (error) {
    finish(null, messageOf(error))
  }

  return {
    /** Settles when the program has told the person what to do, has ended, or has kept silent for a while. */
    firstWords,
    end: () => void child?.kill(),
    progress: () => ({
      ok: outcome?.status === 0,
      pending: !outcome,
      done: Boolean(outcome),
      output: output().slice(-LONGEST_OUTPUT),
      status: outcome?.status ?? null,
      error: outcome?.error ?? null,
    }),
  }
}
