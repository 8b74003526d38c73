/** Starts external programs and other steps: without a shell, with a time limit, and with every failure as data. */
import type { ChildProcess } from 'node:child_process'
import type { Fields } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { IN_ENGLISH } from '../../../base/process/inEnglish'
import { createScriptHost } from '../../../teamHub/loop/scriptHost'
import type { StepLaunch } from './step'

export type Programs = ReturnType<typeof createPrograms>

export interface CommandRecord {
  /** The words joined by blanks, only for display. */
  command: string
  /** Null if it didn't start, or was killed. */
  status: number | null
  signal: string | null
  /** Why it didn't start, or was stopped. */
  error: string | null
  errorCode: string | null
  ok: boolean
  /** Both trimmed. */
  stdout: string
  stderr: string
}

export interface ChildRun extends Pick<CommandRecord, 'command' | 'status' | 'stdout' | 'stderr'> {
  /** An empty record without output; null if the output is no record. */
  printed: Fields | null
}

/** The time for a stopped step to clean up. Removing the worktree of a large backend takes long. */
export const LAST_WORK_MS = 60_000

export function createPrograms(root: string, { appPath, env, writeError, catchStop }: StepLaunch) {
  const host = createScriptHost(appPath, env)
  let latest: ChildProcess | undefined

  async function capture(words: string[], start: Parameters<typeof host.run>[1]): Promise<CommandRecord> {
    const [program, ...args] = words
    const { ok, status, signal, error, timedOut, stdout, stderr } = await host.run(
      program === 'nuvro' ? host.nuvroWords(args) : words,
      { ...start, env: IN_ENGLISH },
    )
    return {
      command: words.join(' '),
      status: timedOut ? null : status,
      signal: signal ?? null,
      error: error || null,
      errorCode: timedOut ? 'ETIMEDOUT' : (/\bE[A-Z\d]+$/.exec(error)?.[0] ?? null),
      ok,
      stdout: stdout.trim(),
      stderr: stderr.trim(),
    }
  }

  return {
    command: (words: string[], timeoutMs: number, cwd = root) =>
      capture(words, {
        cwd,
        timeoutMs,
        onChild: started => {
          latest = started
        },
      }),

    /** Kills the running command, which then counts as failed. */
    endCommand: () => void latest?.kill(),

    /**
     * `showsErrors` forwards the step's standard error. Stopping this run also stops the child and waits for it, as its
     * own children and its worktree must be gone first.
     */
    async child(
      kind: string,
      args: string[],
      timeoutMs: number,
      { showsErrors = false } = {},
    ): Promise<ChildRun> {
      const stop = catchStop()
      stop.throwIfAborted()
      const { command, status, stdout, stderr } = await capture(
        host.scriptWords(`feedback-batch-${kind}`, args),
        {
          cwd: root,
          timeoutMs,
          forceKillAfterMs: LAST_WORK_MS,
          isTied: true,
          onChild(started) {
            stop.addEventListener('abort', () => started.kill())
            if (showsErrors) started.stderr?.on('data', writeError)
          },
        },
      )
      stop.throwIfAborted()
      const printed = jsonOf(stdout || '{}')
      return { command, status, stdout, stderr, printed: isRecord(printed) ? printed : null }
    },
  }
}

/** The part of an output that a receipt keeps. */
export const outputStart = (output: string): string => output.slice(0, 2000)

/** The flags whose condition is true, as arguments. */
export const flagsWhere = (flags: Record<string, boolean>): string[] =>
  Object.keys(flags).filter(flag => flags[flag])
