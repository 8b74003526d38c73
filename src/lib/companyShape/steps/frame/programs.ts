/** How a step starts outside programs and other steps: no shell, a time limit, and every failure as data. */
import type { ChildProcess } from 'node:child_process'
import type { Fields } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { IN_ENGLISH } from '../../../base/process/inEnglish'
import { createScriptHost } from '../../../teamHub/loop/scriptHost'
import type { StepLaunch } from './step'

export type Programs = ReturnType<typeof createPrograms>

export interface CommandRecord {
  /** The words joined by blanks, for reading only. */
  command: string
  /** Null when it didn't start or didn't end by itself. */
  status: number | null
  signal: string | null
  /** Why it didn't start or was stopped. */
  error: string | null
  errorCode: string | null
  ok: boolean
  /** Both trimmed. */
  stdout: string
  stderr: string
}

export interface ChildRun extends Pick<CommandRecord, 'command' | 'status' | 'stdout' | 'stderr'> {
  /** An empty record where it printed nothing, null where its output is no record. */
  printed: Fields | null
}

/** What a step gets for tidying up once it is told to stop. The worktree of a large backend takes its time. */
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

    /** Ends the command that is running, which then has failed. */
    endCommand: () => void latest?.kill(),

    /**
     * With `showsErrors`, what the step writes on standard error goes on to ours as it comes. A stop of this run stops
     * the child too, and waits for it: its own children and its worktree must be gone before we are.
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

/** As much of an output as a receipt keeps. */
export const outputStart = (output: string): string => output.slice(0, 2000)

/** The flags whose condition holds, as arguments. */
export const flagsWhere = (flags: Record<string, boolean>): string[] =>
  Object.keys(flags).filter(flag => flags[flag])
