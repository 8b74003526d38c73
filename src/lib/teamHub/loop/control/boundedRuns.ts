/** Runs one of the loop's scripts to its end, and reads the line that it answers with. */
import { refuse } from '../../../base/answers'
import { MINUTE_MS } from '../../../base/durations'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { parseLastJsonLine } from '../../../base/json/trailingJson'
import type { AgentPathEnv } from '../../../base/process/agentPathEnv'
import type { ProcessCapture } from '../../../base/process/runProcessCapture'
import type { ScriptLauncher } from '../../../base/process/scriptLauncher'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../../security/folderTrust/folderTrust'
import { PASS_TIMEOUT_MS, teamHubLoopScriptArgs } from '../../hubLoop'
import { augmentTeamHubLaunchAgentStatus } from '../launchAgent/status'
import type { DurationRunsNeeds } from './durationRuns'
import type { LoopFiles } from './loopFiles'
import { type LoopRequest, numberBetween } from './loopRequest'
import { smokeTeamHubLoopCadenceResult, smokeTeamHubLoopRunnerResult } from './selfTestResults'

export interface BoundedRunsNeeds {
  appPath: string
  scripts: ScriptLauncher
  agentPathEnv: AgentPathEnv
  files: LoopFiles
  /** Runs no pass, and makes its result up. */
  isSelfTest: boolean
  folderTrust: Pick<FolderTrust, 'mayStartTeam'>
  actedIn: DurationRunsNeeds['actedIn']
}

/** Includes the script's start and end. */
const LIMIT_MS = PASS_TIMEOUT_MS + 10_000

export type ScriptResult = Fields & { ok: boolean }
export type BoundedRuns = ReturnType<typeof createBoundedRuns>

export function createBoundedRuns(needs: BoundedRunsNeeds) {
  const { appPath, scripts, agentPathEnv, files, isSelfTest } = needs

  async function mayRun(root: string, { execute }: LoopRequest): Promise<boolean> {
    if (!execute) return true
    needs.actedIn.add(root)
    return needs.folderTrust.mayStartTeam(root)
  }

  /** Never fails. */
  async function runTeamHubNodeScript(
    name: string,
    args: string[],
    timeoutMs = 90_000,
  ): Promise<ScriptResult> {
    const selfTestEnv = isSelfTest && { TEAM_HUB_LOOP_FAKE_SIDECAR_WORKER: '1' }
    const env = { ...selfTestEnv, ...agentPathEnv(), NODE_NO_WARNINGS: '1' }
    return scriptResult(name, await scripts.captureScript(name, args, { cwd: appPath, env, timeoutMs }))
  }

  async function agent(root: string, ...args: string[]) {
    const status = await runTeamHubNodeScript(
      'team-hub-loop-launch-agent',
      ['--project', root, ...args],
      30_000,
    )
    return augmentTeamHubLaunchAgentStatus(root, status)
  }

  return {
    async runOnce(root: string, request: LoopRequest): Promise<ScriptResult> {
      if (!(await mayRun(root, request))) return refuse(TEAM_NOT_TRUSTED)
      return isSelfTest
        ? smokeTeamHubLoopRunnerResult(root, request, files)
        : runTeamHubNodeScript('team-hub-loop-runner', teamHubLoopScriptArgs(root, request), LIMIT_MS)
    },

    async runCadence(root: string, request: LoopRequest): Promise<ScriptResult> {
      if (!(await mayRun(root, request))) return refuse(TEAM_NOT_TRUSTED)
      const ticks = numberBetween(request.ticks, 1, 10)
      const intervalMinutes = numberBetween(request.intervalMinutes, 0, 60)
      if (isSelfTest)
        return smokeTeamHubLoopCadenceResult(root, { ...request, ticks, intervalMinutes }, files)
      // Nothing rests in passes that the person asks for.
      const pace = ['--ticks', `${ticks}`, '--interval-minutes', `${intervalMinutes}`, '--wake-resting']
      return runTeamHubNodeScript(
        'team-hub-loop-cadence',
        [...teamHubLoopScriptArgs(root, request), ...pace],
        ticks * (LIMIT_MS + intervalMinutes * MINUTE_MS),
      )
    },

    launchAgent: {
      status: (root: string) => agent(root),
      /** Writes only its file. */
      install: (root: string, request: LoopRequest) =>
        agent(
          root,
          ...['--install', '--execute', '--confirm-autonomy-policy', '--maintain-company-shape-proof'],
          ...['--interval-minutes', `${numberBetween(request.intervalMinutes, 1, 60, 15)}`],
          ...['--limit', `${numberBetween(request.limit, 1, 10, 3)}`],
          ...(request.runAtLoad === true ? ['--run-at-load'] : []),
        ),
      load: (root: string) => agent(root, '--load', '--confirm-autonomy-policy'),
      unload: (root: string) => agent(root, '--unload', '--confirm-autonomy-policy'),
      /** Deletes its file, too: the next login would load it. */
      remove: (root: string) => agent(root, '--uninstall', '--unload'),
      cleanUp: (root: string) => agent(root, '--cleanup-stale-workers', '--confirm-stale-worker-cleanup'),
    },
  }
}

function scriptResult(name: string, { error, status, stdout, stderr }: ProcessCapture): ScriptResult {
  const line = parseLastJsonLine(stdout)
  const receiptPath = recordOf(line).receiptPath ?? null
  if (error) return { ok: false, error, receiptPath }
  if (status === 0)
    return isRecord(line) ? (line as ScriptResult) : { ok: false, error: `invalid ${name} output` }
  const failure = recordOf(parseLastJsonLine(stderr) ?? line)
  return {
    ...failure,
    ok: false,
    error: textOf(failure.error) || stderr.trim() || stdout.trim() || `script exited ${status}`,
    receiptPath: failure.receiptPath ?? receiptPath,
  }
}
