import { spawnSync } from 'node:child_process'
import { createProcessCapture } from '../process/runProcessCapture'
import type { NuvroCliLaunch } from './cliLaunch'
import type { CliPathEnv } from './cliPathEnv'

export interface NuvroCliRunOptions {
  cwd?: string
  timeoutMs?: number
  env?: NodeJS.ProcessEnv
}

export interface NuvroCliRun {
  /** The tool exited with status 0, in time. */
  ok: boolean
  stdout: string
  stderr: string
  /** Both, trimmed. */
  output: string
  /** Null when the tool never started or was killed. */
  status: number | null
  /** Why there is no status, "timeout" among the reasons; else empty. */
  error: string
}

export interface CliRunsNeeds {
  agentPathEnv: CliPathEnv
  /** How the tool that was found is started with these arguments. */
  launch: (args: string[]) => NuvroCliLaunch
}

const DEFAULT_TIMEOUT_MS = 3500

/** Runs the product's command-line tool. Whatever happens is an answer; nothing is thrown. */
export function createCliRuns({ agentPathEnv, launch }: CliRunsNeeds) {
  const runProcessCapture = createProcessCapture({
    agentPathEnv,
    defaultSpawnCwdAsync: async cwd => cwd || process.cwd(),
  })

  return {
    /** Stops everything else for as long as the tool runs: for the application's own scripts and the first probe. */
    spawnNuvroCli(args: string[], options: NuvroCliRunOptions = {}): NuvroCliRun {
      const { cwd, timeoutMs = DEFAULT_TIMEOUT_MS, env = agentPathEnv() } = options
      const { command, args: words, env: added } = launch(args)
      try {
        const { stdout, stderr, status, error } = spawnSync(command, words, {
          cwd: cwd || process.cwd(),
          env: { ...env, ...added },
          encoding: 'utf8',
          timeout: timeoutMs,
          // A tool that ignores the polite signal would keep every window frozen.
          killSignal: 'SIGKILL',
          maxBuffer: Number.POSITIVE_INFINITY,
        })
        return outcome({ stdout: stdout ?? '', stderr: stderr ?? '', status, error: reasonOf(error) })
      } catch (error) {
        return outcome({ stdout: '', stderr: '', status: null, error: reasonOf(error) })
      }
    },

    async spawnNuvroCliAsync(args: string[], options: NuvroCliRunOptions = {}): Promise<NuvroCliRun> {
      const { cwd, timeoutMs = DEFAULT_TIMEOUT_MS, env = agentPathEnv() } = options
      const { command, args: words, env: added } = launch(args)
      const { stdout, stderr, status, error, timedOut } = await runProcessCapture(command, words, {
        cwd,
        env: { ...env, ...added },
        timeoutMs,
        forceKillAfterMs: 1,
        maxOutput: Number.POSITIVE_INFINITY,
      })
      if (timedOut) return outcome({ stdout, stderr, status: null, error: 'timeout' })
      return outcome({ stdout, stderr, status, error })
    },
  }
}

const outcome = (run: Omit<NuvroCliRun, 'ok' | 'output'>): NuvroCliRun => ({
  ...run,
  ok: run.status === 0 && !run.error,
  output: (run.stdout + run.stderr).trim(),
})

function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return ''
  return (error as NodeJS.ErrnoException).code === 'ETIMEDOUT' ? 'timeout' : error.message
}
