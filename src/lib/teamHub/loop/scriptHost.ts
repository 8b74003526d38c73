/** What the loop's scripts use to start other programs. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readSettings } from '../../application/settings'
import { createProcessCapture, type ProcessCaptureOptions } from '../../base/process/runProcessCapture'
import { createScriptLauncher } from '../../base/process/scriptLauncher'
import { truncate } from '../../base/text/plainText'
import { askOutside, type OutsideNews } from '../../memberRuns/isolation/askOutside'
import { OUTSIDE } from '../../memberRuns/isolation/codexRun'
import { createCliLocation, isEntryScript } from '../../productCli/cliLocation'

const LONGEST_OUTPUT = 8000
/** The command-line tool answers a change with all of the project's tasks. */
const MOST_CAPTURED = 32_000_000

export type ScriptHost = ReturnType<typeof createScriptHost>

interface Start {
  /** By default the application folder. */
  cwd?: string
  /** Added to the host's own. */
  env?: NodeJS.ProcessEnv
}

export function createScriptHost(appPath: string, inherited: NodeJS.ProcessEnv) {
  const env: NodeJS.ProcessEnv = { ...inherited, NODE_NO_WARNINGS: '1' }
  const agentPathEnv = () => env
  const runProcessCapture = createProcessCapture({
    agentPathEnv,
    defaultSpawnCwdAsync: async cwd => cwd ?? appPath,
  })
  const { scriptPath } = createScriptLauncher({ appPath, agentPathEnv, runProcessCapture })

  /** The runtime, the script's file and its arguments. */
  const scriptWords = (name: string, args: string[]) => [process.execPath, scriptPath(name), ...args]

  return {
    env,
    appPath,
    scriptPath,
    scriptWords,

    /** The command line of the tool: the copy that the windows use, not the first one in the PATH. */
    nuvroWords(args: string[]): string[] {
      const { nuvroCliCheckout } = readSettings(env)
      const tool = createCliLocation({ env, appFolder: appPath, nuvroCliCheckout }).nuvroCliBin()
      return [...(isEntryScript(tool) ? [process.execPath] : []), tool, ...args]
    },

    run: (
      [command, ...args]: string[],
      start: Start &
        Pick<ProcessCaptureOptions, 'timeoutMs' | 'forceKillAfterMs' | 'input' | 'isTied' | 'onChild'>,
    ) =>
      runProcessCapture(command!, args, {
        forceKillAfterMs: 2000,
        ...start,
        env: { ...env, ...start.env },
        maxOutput: MOST_CAPTURED,
      }),

    /** For work that goes on after the script has ended. Answers its process id; fails when it doesn't start. */
    async detach(words: string[], start: Start): Promise<number> {
      const cwd = start.cwd ?? appPath
      if (env[OUTSIDE]) return startOutside(env[OUTSIDE], words, { ...start, cwd })
      const [command, ...args] = words
      const spawnOptions = { cwd, env: { ...env, ...start.env } }
      const child = spawn(command!, args, { ...spawnOptions, detached: true, stdio: 'ignore' })
      await once(child, 'spawn')
      child.unref()
      return child.pid!
    },
  }
}

/** In a Mac's isolation, work that outlives this script needs its own, which can only be made outside. */
async function startOutside(outside: string, words: string[], { cwd, env }: Start & { cwd: string }) {
  const variables = Object.entries({ NODE_NO_WARNINGS: '1', ...env }).map(
    ([name, value]) => `${name}=${value}`,
  )
  let answer: OutsideNews = {}
  await askOutside(outside, { words: ['/usr/bin/env', ...variables, ...words], cwd }, news => {
    answer = news
  })
  if (!answer.pid) throw new Error(answer.error || 'The background work could not be started.')
  return answer.pid
}

/** A child's output as it goes into a receipt. */
export const truncateOutput = (text: string, longest = LONGEST_OUTPUT): string => truncate(text, longest)

export function positiveWholeNumber(setting: string | undefined, otherwise: number): number {
  const number = Number(setting)
  return Number.isInteger(number) && number > 0 ? number : otherwise
}
