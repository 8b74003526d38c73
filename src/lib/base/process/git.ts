/**
 * Runs git without a shell and without a person to ask. Output is whole or the run has failed: half a list is a wrong
 * list. Hooks and programs that the repository's own settings name don't run, unless the caller says that they may.
 */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf } from '../errors'
import type { AgentPathEnv } from './agentPathEnv'
import { IN_ENGLISH } from './inEnglish'
import { createProgramSearch } from './programSearch'
import { type GitSetting, gitSettingsEnv, NO_HOOKS, withoutRequiredFilters } from './repositoryPrograms'
import { programsOf, repositoriesIn, repositoryAt } from './repositorySettings'

/** Inherited from a hook or a shell, these would aim every command at another repository. */
const REPOSITORY_VARIABLE = /^GIT_(DIR|WORK_TREE|COMMON_DIR|INDEX_FILE|OBJECT_DIRECTORY|PREFIX)$/

/** These never look into the repositories nested in this one. */
const STAYS_OUTSIDE =
  /^(branch|cat-file|check-ignore|config|hash-object|ls-files|remote|rev-list|rev-parse|symbolic-ref)$/

const STORES_FILES = /^(add|commit|stash)$/

/** Enough for the files of the largest repositories, and for all settings that people ever need. */
const LONGEST = { files: 2 ** 28, settings: 2 ** 24 }

/** No git or no such folder: then nothing else starts either. With too many processes, the next one may. */
const CANT_START = /^spawn .*(ENOENT|ENOTDIR|EACCES)$/

const SEALED_ENV = { GIT_CONFIG_NOSYSTEM: '1', GIT_CONFIG_GLOBAL: '/dev/null', GIT_OPTIONAL_LOCKS: '0' }

export interface GitOptions {
  timeoutMs?: number
  /** More output than this on either stream ends the run as a failure. */
  maxBytes?: number
  input?: string
  /** Added to the environment, such as `GIT_INDEX_FILE`. */
  env?: NodeJS.ProcessEnv
  /** None of the person's or the machine's settings either. Of the repository's own, all but its programs count. */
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

/** The top folder of the repository in which a folder lies. Found without git, which may be what has failed. */
export function repositoryAround(folder: string): string | undefined {
  if (existsSync(join(folder, '.git'))) return folder
  return dirname(folder) === folder ? undefined : repositoryAround(dirname(folder))
}

/** `runsItsPrograms` is for folders that the person trusts. */
export function createGit(agentPathEnv: AgentPathEnv, { runsItsPrograms = false } = {}) {
  /** Never fails. A name from outside goes after `--` or `--end-of-options`, or git may take it for an option. */
  async function runGit(root: string, args: readonly string[], options: GitOptions = {}): Promise<GitResult> {
    if (runsItsPrograms && !options.sealed) return start(root, args, options)
    try {
      const staysOutside = STAYS_OUTSIDE.test(args[0] ?? '')
      const programs = programsOf(
        staysOutside ? [await repositoryAt(root, look)] : await repositoriesIn(root, look),
      )
      const filters = STORES_FILES.test(args[0] ?? '') ? [] : withoutRequiredFilters(programs.keys())
      const settings = [NO_HOOKS, ...[...programs.values()].flat(), ...filters]
      const inherited = options.sealed ? {} : agentPathEnv()
      const env = { ...gitSettingsEnv(settings, inherited), ...options.env }
      return await start(root, args, { ...options, env })
    } catch (error) {
      return notRun(error)
    }
  }

  /** For what has to be known before anything is safe to run. Half an answer fails, as it could leave out a program. */
  async function look(root: string, args: readonly string[], settings: readonly GitSetting[] = []) {
    const maxBytes = args[0] === 'config' ? LONGEST.settings : LONGEST.files
    const env = gitSettingsEnv([NO_HOOKS, ...settings], agentPathEnv())
    const result = await start(root, args, { env, maxBytes })
    const { status, stderr, error } = result
    if (status === null && error && !CANT_START.test(error)) throw new Error(error)
    // Git then goes on without what it can't fetch, and could fetch it a moment later.
    if (/^error: Could not read/m.test(stderr)) throw new Error(stderr)
    return result
  }

  function start(root: string, args: readonly string[], options: GitOptions = {}): Promise<GitResult> {
    const { timeoutMs = 120_000, maxBytes = 64 * 2 ** 20, input, sealed } = options
    const dropped = sealed ? /^GIT_/ : REPOSITORY_VARIABLE
    const inherited = Object.fromEntries(
      Object.entries(agentPathEnv()).filter(([name]) => !dropped.test(name)),
    )
    const env = {
      ...inherited,
      ...IN_ENGLISH,
      GIT_TERMINAL_PROMPT: '0',
      ...(sealed && SEALED_ENV),
      ...options.env,
    }

    return new Promise<GitResult>(settle => {
      const child = execFile(
        'git',
        args,
        { cwd: root, env, timeout: timeoutMs, maxBuffer: maxBytes },
        (failure, stdout, stderr) => {
          const code = failure ? failure.code : 0
          const status = typeof code === 'number' ? code : null
          const why = failure?.killed ? `git timed out after ${timeoutMs}ms` : messageOf(failure)
          settle({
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
    }).catch(notRun)
  }

  /** What git printed. Any status but 0 fails with git's own words. */
  async function gitOutput(root: string, args: readonly string[], options?: GitOptions): Promise<string> {
    const { ok, status, stdout, stderr, error } = await runGit(root, args, options)
    if (!ok) throw new Error(error ?? (stderr || `git exited ${status}`))
    return stdout
  }

  return { runGit, gitOutput, programsIn: createProgramSearch(look) }
}

const notRun = (error: unknown): GitResult => ({
  ok: false,
  status: null,
  stdout: '',
  stderr: '',
  error: messageOf(error),
})
