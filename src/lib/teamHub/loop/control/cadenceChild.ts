/** The cadence as a child of the application. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { AgentPathEnv } from '../../../base/process/agentPathEnv'
import { keepNewest } from '../../../base/process/runProcessCapture'
import type { ScriptLauncher } from '../../../base/process/scriptLauncher'
import { tie } from '../../../base/process/tiedChild'
import { LOOP_ENABLED_BY } from '../../../memberRuns/tick/othersCredits'
import { teamHubLoopScriptArgs } from '../../hubLoop'
import type { DurationPlan, LoopRequest } from './loopRequest'

const KEPT_OUTPUT = 40_000

export interface CadenceChildNeeds {
  appPath: string
  scripts: ScriptLauncher
  agentPathEnv: AgentPathEnv
}

export interface CadenceEnd {
  exitCode: number | null
  exitSignal: NodeJS.Signals | null
  stdout: string
  stderr: string
}

export interface CadenceChild {
  pid: number
  command: string
  closed: Promise<CadenceEnd>
  /** Ends the cadence alone: a pass or a member that is at work finishes by itself. */
  stop(): void
}

/** Fails if it can't start. Only a crash of the application ends the cadence with all that it has started. */
export async function spawnTeamHubDurationCadence(
  root: string,
  request: LoopRequest,
  { infinite, ticks, intervalMinutes }: DurationPlan,
  { appPath, scripts, agentPathEnv }: CadenceChildNeeds,
): Promise<CadenceChild> {
  const pace = [
    '--interval-minutes',
    `${intervalMinutes}`,
    ...(infinite ? ['--infinity'] : ['--ticks', `${ticks}`]),
  ]
  const { command, args, env } = scripts.scriptCommand(
    'team-hub-loop-cadence',
    [...teamHubLoopScriptArgs(root, request), ...pace],
    { ...agentPathEnv(), NODE_NO_WARNINGS: '1', [LOOP_ENABLED_BY]: request.enabledBy },
  )
  const { child, release } = tie(mark =>
    spawn(command, args, {
      cwd: appPath,
      env: { ...env, ...mark },
      detached: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    }),
  )
  await once(child, 'spawn')
  // If `kill` fails, the process has ended.
  child.on('error', () => {}).once('exit', release)
  const [stdout, stderr] = [keepNewest(child.stdout, KEPT_OUTPUT), keepNewest(child.stderr, KEPT_OUTPUT)]
  return {
    pid: child.pid!,
    command: [command, ...args].join(' '),
    closed: new Promise(resolve =>
      child.once('close', (exitCode, exitSignal) =>
        resolve({ exitCode, exitSignal, stdout: stdout(), stderr: stderr() }),
      ),
    ),
    stop() {
      child.kill('SIGTERM')
      release()
    },
  }
}
