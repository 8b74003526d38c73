/** How the command-line tool is found and started for campaigns, and how a background run is recognized. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { isDirectoryAsync, pathExistsAsync } from '../../base/files/fileProbes'
import {
  isAnotherProcess,
  isPidAlive,
  processCommandLine,
  processIdentity,
} from '../../base/process/processIdentity'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import { endUntied } from '../../base/process/tiedChild'
import { ENTRY_SCRIPT } from '../../productCli/cliLocation'
import type { NuvroCli } from '../../productCli/nuvroCli'
import type { IndexEntry } from './campaignIndex'

export interface CampaignProcessesNeeds {
  env: NodeJS.ProcessEnv
  appFolder: string
  /** Folders in which developers work on the tool itself. */
  checkouts: string[]
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'nuvroCliLaunchAsync' | 'agentPathEnv'>
  runProcessCapture: RunProcessCapture
}

export interface CliOptions {
  /** The person has started the command by a click. */
  person?: boolean
  timeoutMs?: number
}

export type CampaignProcesses = ReturnType<typeof createCampaignProcesses>

/** A mission takes up to 15 seconds to stop its engine and write its receipt. */
const GRACE_MS = 20_000

/** These tell the tool who sends a command, so they are never inherited. */
const CAMPAIGN_AGENT_ENV = [
  'NUVRO_AGENT_ID',
  'CLAUDECODE',
  'CLAUDE_CODE_ENTRYPOINT',
  'CODEX_SANDBOX',
  'CURSOR_AGENT',
  'NUVRO_HUMAN',
]

export function createCampaignProcesses(needs: CampaignProcessesNeeds) {
  const { nuvroCli, runProcessCapture } = needs
  const campaignsExited = new Set<number>()

  function campaignAgentEnv(person: boolean): NodeJS.ProcessEnv {
    const env = { ...nuvroCli.agentPathEnv() }
    for (const name of CAMPAIGN_AGENT_ENV) delete env[name]
    return {
      ...env,
      NODE_NO_WARNINGS: '1',
      NUVRO_SKIP_UPDATE_CHECK: '1',
      ...(person && { NUVRO_HUMAN: '1' }),
    }
  }

  async function launchOf(cli: string, cwd: string, cliArgs: string[], person: boolean) {
    if (!(await isDirectoryAsync(cwd))) throw new Error(`The folder ${cwd} is not there anymore.`)
    const { command, args, env } = await nuvroCli.nuvroCliLaunchAsync(cli, cliArgs, cwd)
    return { command, args, spawnOptions: { cwd, env: { ...campaignAgentEnv(person), ...env } } }
  }

  return {
    async candidates(): Promise<string[]> {
      const packages = [join(needs.appFolder, 'node_modules', 'nuvro'), ...needs.checkouts.filter(Boolean)]
      const paths = [
        needs.env.NUVRO_CAMPAIGN_CLI ?? '',
        nuvroCli.nuvroCliBin(),
        ...packages.map(folder => join(folder, 'bin', ENTRY_SCRIPT)),
        'nuvro',
      ]
      const found = await Promise.all(
        paths.map(async path => path === 'nuvro' || (await pathExistsAsync(path))),
      )
      return [...new Set(paths.filter((_, at) => found[at]))]
    },

    async runCli(
      cli: string,
      cwd: string,
      cliArgs: string[],
      options: CliOptions = {},
    ): Promise<ProcessCapture> {
      const { person = false, timeoutMs = 120_000 } = options
      const { command, args, spawnOptions } = await launchOf(cli, cwd, cliArgs, person)
      return runProcessCapture(command, args, { ...spawnOptions, timeoutMs, maxOutput: 400_000 })
    },

    /** Outlives the application. Never counts as the person, so its agents can't answer questions in their name. */
    async spawnRun(cli: string, cwd: string, cliArgs: string[], logFile: string) {
      const { command, args, spawnOptions } = await launchOf(cli, cwd, cliArgs, false)
      const log = await open(logFile, 'a')
      try {
        const child = spawn(command, args, {
          ...spawnOptions,
          detached: true,
          stdio: ['ignore', log.fd, log.fd],
        })
        await once(child, 'spawn')
        const pid = child.pid!
        campaignsExited.delete(pid)
        child.on('exit', () => campaignsExited.add(pid)).unref()
        return { pid, pidStartedAt: await processIdentity(pid) }
      } finally {
        await log.close()
      }
    },

    async isAlive({ id, pid, pidStartedAt }: IndexEntry): Promise<boolean> {
      if (!pid || campaignsExited.has(pid) || !isPidAlive(pid)) return false
      if (pidStartedAt) return !(await isAnotherProcess(pid, pidStartedAt))
      return `${await processCommandLine(pid)} `.includes(` campaign run ${id} `)
    },

    /** Settles when the run has gone with all that it has started, also one that doesn't listen. */
    killRun: (pid: number): Promise<void> => endUntied(pid, { graceMs: GRACE_MS }),
  }
}
