/** Runs git without a shell and without a person to ask. Output is whole or the run has failed: half a list is a wrong list. */
import { execFile } from 'node:child_process'
import { messageOf } from '../errors'
import type { AgentPathEnv } from './agentPathEnv'

/** Inherited from a hook or a shell, these would aim every command at another repository. */
const REPOSITORY_VARIABLE = /^GIT_(DIR|WORK_TREE|COMMON_DIR|INDEX_FILE|OBJECT_DIRECTORY|PREFIX)$/

const SEALED_ARGS = ['--no-pager', '-c', 'core.hooksPath=/dev/null', '-c', 'core.fsmonitor=false']
const SEALED_ENV = { GIT_CONFIG_NOSYSTEM: '1', GIT_CONFIG_GLOBAL: '/dev/null', GIT_OPTIONAL_LOCKS: '0' }

export interface GitOptions {
  timeoutMs?: number
  /** More output than this on either stream ends the run as a failure. */
  maxBytes?: number
  input?: string
  /** Added to the environment, such as `GIT_INDEX_FILE`. */
  env?: NodeJS.ProcessEnv
  /** No hooks, no file monitor, and none of the person's or the machine's settings. The repository's own still count. */
  sealed?: boolean
}

export interface GitResult {
  ok: boolean
  /** Null when git never started or was stopped. */
  status: number | null
  /** Without white space at its end, unless `-z` was asked for. A blank at its start means something in a status. */
  stdout: string
  stderr: string
  /** Why git didn't start or was stopped. Null after any exit of its own. */
  error: string | null
}

export type Git = ReturnType<typeof createGit>

export function createGit(agentPathEnv: AgentPathEnv) {
  /** Never fails. A name from outside goes after `--` or `--end-of-options`, or git may take it for an option. */
  function runGit(root: string, args: readonly string[], options: GitOptions = {}): Promise<GitResult> {
    const { timeoutMs = 120_000, maxBytes = 64 * 2 ** 20, input, sealed } = options
    const dropped = sealed ? /^GIT_/ : REPOSITORY_VARIABLE
    const inherited = Object.fromEntries(
      Object.entries(agentPathEnv()).filter(([name]) => !dropped.test(name)),
    )
    const env = { ...inherited, GIT_TERMINAL_PROMPT: '0', ...(sealed && SEALED_ENV), ...options.env }

    return new Promise<GitResult>(resolve => {
      const child = execFile(
        'git',
        sealed ? [...SEALED_ARGS, ...args] : args,
        { cwd: root, env, timeout: timeoutMs, maxBuffer: maxBytes },
        (failure, stdout, stderr) => {
          const code = failure ? failure.code : 0
          const status = typeof code === 'number' ? code : null
          const why = failure?.killed ? `git timed out after ${timeoutMs}ms` : messageOf(failure)
          resolve({
            ok: status === 0,
            status,
            stdout: args.includes('-z') ? stdout : stdout.trimEnd(),
            stderr: stderr.trim(),
            error: status === null ? why : null,
          })
        },
      )
      // Most commands end without reading their input.
      child.stdin?.on('error', () => {}).end(input)
    }).catch(error => ({ ok: false, status: null, stdout: '', stderr: '', error: messageOf(error) }))
  }

  /** What git printed. Any status but 0 fails with git's own words. */
  async function gitOutput(root: string, args: readonly string[], options?: GitOptions): Promise<string> {
    const { ok, status, stdout, stderr, error } = await runGit(root, args, options)
    if (!ok) throw new Error(error ?? (stderr || `git exited ${status}`))
    return stdout
  }

  return { runGit, gitOutput }
}
