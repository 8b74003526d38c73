/** The one place that starts `nuvro feed …`: which copy of the tool, where, and with which variables. */
import { spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { readLines } from '../../base/process/readLines'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import { tie } from '../../base/process/tiedChild'
import type { NuvroCli } from '../../productCli/nuvroCli'

/** With one of these the tool takes a click for an agent's, and refuses what only a person may do. */
const AGENT_MARKERS = [
  'CLAUDECODE',
  'CLAUDE_CODE_ENTRYPOINT',
  'CODEX_SANDBOX',
  'CURSOR_AGENT',
  'DEVIN_SESSION_ID',
  'CODEX_THREAD_ID',
  'CODEX_SESSION_ID',
  'NUVRO_MISSION_DRIVER_DETACHED',
  'NUVRO_MISSION_DRIVER_PARENT_PID',
  'NUVRO_DISPATCH_DEPTH',
  'NUVRO_AGENT_PROOF_ONLY',
]

const FEED_SLOW_COMMANDS = ['decide', 'talk', 'more', 'pass']
const GRACE_MS = 2000

export type ResolveRoot = (projectPath: string) => Promise<string | null>

export interface CommandRunnerNeeds {
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'orbNuvroCliBin' | 'nuvroCliLaunchAsync' | 'agentPathEnv'>
  runProcessCapture: RunProcessCapture
  resolveRoot: ResolveRoot
  override: FeedCliOverride
}

export interface CommandRunner {
  /** Null when the folder is no project. */
  runCli(projectPath: string, args: string[]): Promise<ProcessCapture | null>
  /** Null also when nothing can be started. Has no time limit: the caller ends it. */
  spawnCli(projectPath: string, args: string[]): Promise<StreamedCommand | null>
}

export interface StreamedCommand {
  /** Hands over every line, and settles after the last: with the exit code, or with why there is none. */
  follow(take: (line: string) => void): Promise<number | 'signal' | 'spawn'>
  /** Asks it to end, kills it after a short grace, and settles when it has gone. */
  end(): Promise<void>
}

/** For developers of the tool: another build, and the home folder that it gets. */
export interface FeedCliOverride {
  cli?: string
  home?: string
}

export function feedCliOverride(env: NodeJS.ProcessEnv, isPackaged: boolean): FeedCliOverride {
  const absolute = (setting = '') => (isAbsolute(setting.trim()) ? setting.trim() : undefined)
  return isPackaged
    ? {}
    : { cli: absolute(env.TARQUEN_FEED_NUVRO_CLI), home: absolute(env.TARQUEN_FEED_CLI_HOME) }
}

export function createCommandRunner(needs: CommandRunnerNeeds): CommandRunner {
  const { nuvroCli, runProcessCapture, resolveRoot, override } = needs

  return {
    async runCli(projectPath, args) {
      const launch = await launchFeedCli(projectPath, args)
      if (!launch) return null
      return runProcessCapture(launch.command, launch.args, {
        ...launch.spawnOptions,
        timeoutMs: FEED_SLOW_COMMANDS.includes(args[1] ?? '') ? 45_000 : 15_000,
        forceKillAfterMs: GRACE_MS,
        maxOutput: 4_000_000,
      })
    },

    spawnCli: (projectPath, args) =>
      launchFeedCli(projectPath, args)
        .then(launch => launch && startStreamed(launch.command, launch.args, launch.spawnOptions))
        .catch(() => null),
  }

  async function launchFeedCli(projectPath: string, words: string[]) {
    const cwd = await resolveRoot(projectPath)
    if (!cwd) return null
    const {
      command,
      args,
      env: launchEnv,
    } = await nuvroCli.nuvroCliLaunchAsync(await feedNuvroCliBin(), words, cwd)
    const env: NodeJS.ProcessEnv = {
      ...nuvroCli.agentPathEnv(),
      ...launchEnv,
      ...(override.home && { HOME: override.home }),
      NODE_NO_WARNINGS: '1',
      NUVRO_SKIP_UPDATE_CHECK: '1',
    }
    for (const marker of AGENT_MARKERS) delete env[marker]
    return { command, args, spawnOptions: { cwd, env } }
  }

  async function feedNuvroCliBin(): Promise<string> {
    if (override.cli && (await stat(override.cli).catch(() => null))?.isFile()) return override.cli
    return nuvroCli.orbNuvroCliBin() || nuvroCli.nuvroCliBin()
  }
}

function startStreamed(
  command: string,
  args: string[],
  { cwd, env }: { cwd: string; env: NodeJS.ProcessEnv },
): StreamedCommand {
  const { child, end, release } = tie(
    mark =>
      spawn(command, args, {
        cwd,
        env: { ...env, ...mark },
        detached: true,
        stdio: ['ignore', 'pipe', 'ignore'],
      }),
    { graceMs: GRACE_MS },
  )
  child.once('exit', () => {
    // The tool leaves members at work in the background. They live on, but mustn't hold its output open.
    release()
    setTimeout(() => child.stdout.destroy(), GRACE_MS).unref()
  })
  const closed = new Promise<number | 'signal' | 'spawn'>(resolve => {
    child.on('error', () => resolve('spawn'))
    child.on('close', code => resolve(code ?? 'signal'))
  })
  return {
    end,
    follow(take) {
      if (child.stdout) readLines(child.stdout, take)
      return closed
    },
  }
}
