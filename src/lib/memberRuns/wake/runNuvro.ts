/** A tick's questions to the command-line tool. Whatever goes wrong with one is in its record, which the receipt keeps. */
import { parseJsonMaybe } from '../../base/json/json'
import { createProcessCapture } from '../../base/process/runProcessCapture'
import { truncate } from '../../base/text/plainText'
import { startFailureReason } from '../../chat/startFailure'
import { extractJsonObject } from '../../productCli/cliJsonOutput'
import { createCliLaunch } from '../../productCli/cliLaunch'
import type { CliLocation } from '../../productCli/cliLocation'
import { isCliMissing } from '../../productCli/missingCli'

const TIMEOUT_MS = 120_000
const LONGEST_ANSWER = 8 * 2 ** 20

export interface ToolRun {
  label: string
  command: string
  /** Null when it didn't end by itself. */
  status: number | null
  ok: boolean
  error: string | null
  startedAt: string
  finishedAt: string
  stdout: string
  stderr: string
  json: unknown
}

export type RunNuvro = (label: string, args: string[]) => Promise<ToolRun>

export interface NuvroToolNeeds {
  root: string
  env: NodeJS.ProcessEnv
  nuvroBin: string
  location: CliLocation
  timeoutMs?: number
}

export function createRunNuvro(needs: NuvroToolNeeds): RunNuvro {
  const { root, env, nuvroBin, location, timeoutMs = TIMEOUT_MS } = needs
  const capture = createProcessCapture({ agentPathEnv: () => env, defaultSpawnCwdAsync: async () => root })
  const { nuvroCliLaunch } = createCliLaunch({
    location,
    appRuntime: { command: process.execPath, env: {} },
    findNodeBinaryAsync: async () => process.execPath,
  })

  async function runAt(path: string, label: string, args: string[]): Promise<ToolRun> {
    const startedAt = new Date().toISOString()
    const launch = nuvroCliLaunch(path, args)
    const { ok, status, error, stdout, stderr } = await capture(launch.command, launch.args, {
      env: { ...env, ...launch.env },
      timeoutMs,
      forceKillAfterMs: 2000,
      maxOutput: LONGEST_ANSWER,
    })
    return {
      label,
      command: [path, ...args].join(' '),
      status: error ? null : status,
      ok,
      error: error || null,
      startedAt,
      finishedAt: new Date().toISOString(),
      stdout: truncate(stdout, 8000),
      stderr: truncate(stderr, 4000),
      json: parseJsonMaybe(stdout) ?? extractJsonObject(stdout),
    }
  }

  return async (label, args) => {
    const run = await runAt(nuvroBin, label, args)
    const isNotOnPath = nuvroBin === 'nuvro' && run.error?.includes('ENOENT')
    const ownCopy = isNotOnPath ? location.nuvroCliBin() : nuvroBin
    return ownCopy === nuvroBin ? run : runAt(ownCopy, label, args)
  }
}

/** Only asks for a decision: the tick runs the worker itself. */
export const wakeArgs = (slug: string, force: boolean): string[] => [
  ...['member', 'wake', slug, '--json', '--dry-run'],
  ...(force ? ['--force'] : []),
]

/** Why a wake gave no decision, in one plain sentence. */
export function wakeFailureCause({ ok, status, error, stdout, stderr, json }: ToolRun): string {
  if (error && isCliMissing(error)) return 'the Nuvro CLI is not installed'
  if (error)
    return /ETIMEDOUT|timed out/i.test(error)
      ? 'the wake check timed out'
      : startFailureReason(error).line || error.slice(0, 160)
  if (ok)
    return json === null ? 'the wake check printed no readable answer' : 'the wake check returned no decision'
  const { line } = startFailureReason(`${stderr}\n${stdout}`)
  const code = status === null ? 'no exit code' : `exit ${status}`
  return line ? `${line} (${code})` : `the wake check exited with ${code} and printed no error`
}
