/** The launch agent that gives a project's loop one tick every few minutes, also while the application is closed. */
import type { Settings } from '../../../application/settings'
import { changeLaunchAgent } from '../../../base/process/changeLaunchAgent'
import {
  type InstalledLaunchAgent,
  type Launchctl,
  launchAgentPath,
  launchAgentPlist,
  readLaunchAgent,
} from '../../../base/process/launchAgent'
import { backgroundWorkNote } from '../../../projects/protectedFolders'
import { writeReceipt } from '../receipts'
import type { ScriptHost } from '../scriptHost'
import { teamHubLaunchAgentLabel } from './label'
import { listStaleWorkers, removeStaleWorkers } from './staleWorkers'

export const LAUNCH_AGENT = 'team-hub-loop-launch-agent'

/** The first of these among a run's steps names the run. */
export const AGENT_STEPS = [
  'cleanup-stale-workers',
  'install',
  'uninstall',
  'load',
  'unload',
  'print-plist',
] as const

export interface AgentSchedule {
  execute: boolean
  autonomyConfirmed: boolean
  maintainCompanyShapeProof: boolean
  intervalMinutes: number
  limit: number
  runAtLoad: boolean
}

export interface AgentRequest {
  projectPath: string
  home: string
  /** Without any, it only looks. */
  steps: (typeof AGENT_STEPS)[number][]
  schedule: AgentSchedule
}

export interface AgentNeeds {
  appPath: string
  /** Where the agent finds its programs and the backend. */
  environment: Record<string, string>
  scriptWords: ScriptHost['scriptWords']
  /** What the proof maintenance needs to find the backend's source. */
  maintenanceEnv?: Record<string, string>
  launchctl: Launchctl
  settings: Pick<Settings, 'launchAgentPrefix' | 'workerLaunchAgentPrefix'>
  print: (text: string) => void
}

/** Answers the state afterwards. What launchd refuses is part of that answer, and no failure. */
export async function manageLaunchAgent(request: AgentRequest, needs: AgentNeeds) {
  const { projectPath, home, steps, schedule } = request
  const { launchctl, settings } = needs
  const label = teamHubLaunchAgentLabel(projectPath, settings.launchAgentPrefix)
  const plistPath = launchAgentPath(home, label)
  if (
    steps.includes('load') &&
    !schedule.autonomyConfirmed &&
    scheduleOf(await readLaunchAgent(plistPath), schedule).execute
  )
    throw new Error(
      '--load of an execute LaunchAgent requires --confirm-autonomy-policy or TEAM_HUB_AUTONOMY_CONFIRMED=1.',
    )

  const plist = plistOf(label, request, needs)
  const staleWorkers = () => listStaleWorkers(home, settings.workerLaunchAgentPrefix)
  const staleBefore = await staleWorkers()
  if (steps.includes('print-plist')) needs.print(plist)
  const file = { home, label, path: plistPath, plist }
  const agent = await changeLaunchAgent(file, step => steps.includes(step), launchctl)
  const attempted = steps.includes('cleanup-stale-workers')
  const { removed, failed } = await removeStaleWorkers(attempted ? staleBefore : [], launchctl)

  const staleAfter = await staleWorkers()
  const result = {
    ok: failed.length === 0,
    action: AGENT_STEPS.find(step => steps.includes(step)) ?? 'status',
    label,
    plistPath,
    installed: agent.installed !== null,
    ...scheduleOf(agent.installed, schedule),
    loaded: agent.loaded,
    staleWorkerLaunchAgentCountBefore: staleBefore.length,
    staleWorkerLaunchAgentCount: staleAfter.length,
    staleWorkerLaunchAgents: staleAfter,
    staleWorkerCleanup: { attempted, removed, failed },
    removedStaleWorkerLaunchAgentCount: removed.length,
    failedStaleWorkerLaunchAgentCount: failed.length,
    launchctl: agent.launchctl,
    note:
      agent.refusal ||
      (agent.installed ? backgroundWorkNote([projectPath, needs.appPath], home, 'darwin') : ''),
  }
  const receipt = { ...result, projectPath, home, loadedStatus: agent.loadedStatus }
  return { ...result, receiptPath: await writeReceipt(projectPath, LAUNCH_AGENT, receipt) }
}

function plistOf(
  label: string,
  { projectPath, home, schedule }: AgentRequest,
  { environment, scriptWords, maintenanceEnv }: AgentNeeds,
) {
  const { execute, autonomyConfirmed, maintainCompanyShapeProof, intervalMinutes, limit, runAtLoad } =
    schedule
  return launchAgentPlist({
    label,
    programArguments: scriptWords('team-hub-loop-cadence', [
      ...[
        '--project',
        projectPath,
        '--once',
        '--interval-minutes',
        `${intervalMinutes}`,
        '--limit',
        `${limit}`,
      ],
      ...(execute ? ['--execute'] : []),
      ...(execute && autonomyConfirmed ? ['--confirm-autonomy-policy'] : []),
      ...(maintainCompanyShapeProof ? ['--maintain-company-shape-proof'] : []),
    ]),
    environment: { ...environment, ...(maintainCompanyShapeProof && maintenanceEnv) },
    intervalMinutes,
    runAtLoad,
    home,
  })
}

/** The installed file's schedule; `asked` fills the gaps. */
function scheduleOf(agent: InstalledLaunchAgent | null, asked: AgentSchedule): AgentSchedule {
  if (!agent) return asked
  return {
    execute: agent.strings.includes('--execute'),
    autonomyConfirmed: agent.strings.includes('--confirm-autonomy-policy'),
    maintainCompanyShapeProof: agent.strings.includes('--maintain-company-shape-proof'),
    intervalMinutes: agent.intervalMinutes ?? asked.intervalMinutes,
    limit: Number(agent.valueAfter('--limit')) || asked.limit,
    runAtLoad: agent.runAtLoad,
  }
}
