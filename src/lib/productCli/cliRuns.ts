import { messageOf } from '../base/errors'
import { createProcessCapture } from '../base/process/runProcessCapture'
import type { NuvroCliLaunch } from './cliLaunch'
import type { CliPathEnv } from './cliPathEnv'

export interface NuvroCliRunOptions {
  /** Another copy of the tool than the one that was found. */
  bin?: string
  cwd?: string
  timeoutMs?: number
  env?: NodeJS.ProcessEnv
  /** How many characters a run that is waited for keeps of each output, the newest ones. */
  maxOutput?: number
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
  nuvroCliBin: () => string
  nuvroCliLaunch: (path: string, args: string[]) => NuvroCliLaunch
  /** What a folder adds to the environment. Fails where the tool mustn't do this. */
  enterFolder: (folder: string, args: string[]) => Promise<NodeJS.ProcessEnv>
}

const DEFAULT_TIMEOUT_MS = 3500

/** Runs the product's command-line tool. Whatever happens is an answer; nothing is thrown. */
export function createCliRuns({ agentPathEnv, nuvroCliBin, nuvroCliLaunch, enterFolder }: CliRunsNeeds) {
  const runProcessCapture = createProcessCapture({
    agentPathEnv,
    defaultSpawnCwdAsync: async cwd => cwd || process.cwd(),
  })

  async function startOf(
    args: string[],
    { bin = nuvroCliBin(), cwd, env = agentPathEnv() }: NuvroCliRunOptions,
  ) {
    const launch = nuvroCliLaunch(bin, args)
    const quiet = cwd && (await enterFolder(cwd, args))
    return {
      ...launch,
      spawnOptions: { cwd: cwd || process.cwd(), env: { ...env, ...quiet, ...launch.env } },
    }
  }

  return {
    async spawnNuvroCliAsync(given: string[], options: NuvroCliRunOptions = {}): Promise<NuvroCliRun> {
      const start = await startOf(given, options).catch(messageOf)
      if (typeof start === 'string') return outcome({ stdout: '', stderr: '', status: null, error: start })
      const { command, args, spawnOptions } = start
      const { stdout, stderr, status, error, timedOut } = await runProcessCapture(command, args, {
        ...spawnOptions,
        timeoutMs: options.timeoutMs ?? DEFAULT_TIMEOUT_MS,
        forceKillAfterMs: 1,
        maxOutput: options.maxOutput ?? Number.POSITIVE_INFINITY,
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
