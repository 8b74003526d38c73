/**
 * `team-hub-loop-launch-agent [--project <path>] [--home <path>] [--install | --uninstall] [--load | --unload]
 * [--print-plist] [--cleanup-stale-workers --confirm-stale-worker-cleanup]`: the team's loop as a job of the system.
 * What is installed: `[--interval-minutes <m>] [--limit <n>] [--run-at-load] [--maintain-company-shape-proof]
 * [--execute --confirm-autonomy-policy]`.
 */
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { environmentForJobs, readSettings } from '../src/lib/application/settings'
import { createLaunchctl } from '../src/lib/base/process/launchAgent'
import { backendEnvironment } from '../src/lib/companyShape/steps/frame/settings'
import { LOOP_ENABLED_BY, whoIsIn } from '../src/lib/memberRuns/tick/othersCredits'
import {
  AGENT_STEPS,
  type AgentRequest,
  LAUNCH_AGENT,
  manageLaunchAgent,
} from '../src/lib/teamHub/loop/launchAgent/manageAgent'
import { createScriptHost } from '../src/lib/teamHub/loop/scriptHost'
import {
  type HubArguments,
  readHubArguments,
  requireAutonomyConfirmation,
  tellFailure,
  tidyRuns,
} from './lib/hubScript'
import { runScript } from './lib/runScript'

const { env } = process

runScript({ strict: false }, async ({ args, machine, appPath }) => {
  const given = readHubArguments(args)
  try {
    requireAutonomyConfirmation(given)
    requireCleanupConfirmation(given)
    const request = requestOf(given)
    const person = await whoIsIn({ env, home: request.home })
    const result = await manageLaunchAgent(request, {
      appPath: resolve(appPath),
      environment: { ...environmentForJobs(env), ...(person && { [LOOP_ENABLED_BY]: person }) },
      scriptWords: createScriptHost(appPath, env).scriptWords,
      maintenanceEnv: backendEnvironment(env),
      launchctl: createLaunchctl(env.TEAM_HUB_LAUNCHCTL_BIN || machine.program('launchctl')),
      settings: readSettings(env),
      print: text => process.stdout.write(text),
    })
    console.log(JSON.stringify(result))
    await tidyRuns(given)
  } catch (error) {
    return tellFailure(given, LAUNCH_AGENT, error)
  }
})

function requireCleanupConfirmation({ has }: HubArguments): void {
  const isConfirmed =
    has('--confirm-stale-worker-cleanup') || env.TEAM_HUB_STALE_WORKER_CLEANUP_CONFIRMED === '1'
  if (has('--cleanup-stale-workers') && !isConfirmed)
    throw new Error(
      '--cleanup-stale-workers requires --confirm-stale-worker-cleanup or TEAM_HUB_STALE_WORKER_CLEANUP_CONFIRMED=1.',
    )
}

function requestOf(given: HubArguments): AgentRequest {
  const { has, text, number, projectPath, execute, autonomyConfirmed } = given
  return {
    projectPath,
    home: resolve(text('--home') ?? homedir()),
    steps: AGENT_STEPS.filter(step => has(`--${step}`)),
    schedule: {
      execute,
      autonomyConfirmed,
      maintainCompanyShapeProof: has('--maintain-company-shape-proof'),
      intervalMinutes: Math.max(1, number('--interval-minutes', 15)),
      limit: Math.max(1, number('--limit', 3)),
      runAtLoad: has('--run-at-load'),
    },
  }
}
