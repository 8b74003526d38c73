/** The launch agent that gives a project's loop one tick every few minutes, also while the application is closed. */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Settings } from '../../../application/settings'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import {
  type Launchctl,
  launchAgentPath,
  launchAgentPlist,
  readLaunchAgent,
} from '../../../base/process/launchAgent'
import { mkdir } from '../../../projects/ownFiles'
import { refuseOutside } from '../../../projects/ownFolders'
import { RUNS_FOLDER } from '../../../projects/runsFolder'
import { writeReceipt } from '../receipts'
import type { ScriptHost } from '../scriptHost'
import { teamHubLaunchAgentLabel } from './label'
import { listStaleWorkers, removeStaleWorkers } from './staleWorkers'

export const LAUNCH_AGENT = 'team-hub-loop-launch-agent'

/** A run is named after the first of these that it was asked for. */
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
  /** None asks only how things stand. */
  steps: (typeof AGENT_STEPS)[number][]
  schedule: AgentSchedule
}

export interface AgentNeeds {
  appPath: string
  scriptWords: ScriptHost['scriptWords']
  /** What the proof maintenance needs to find the backend. */
  maintenanceEnv?: Record<string, string>
  launchctl: Launchctl
  settings: Pick<Settings, 'launchAgentPrefix' | 'workerLaunchAgentPrefix'>
  print: (text: string) => void
}

/** Answers how things stand afterwards. What launchd refuses is part of that answer, and no failure. */
export async function manageLaunchAgent(request: AgentRequest, needs: AgentNeeds) {
  const { projectPath, home, steps, schedule } = request
  const { launchctl, settings } = needs
  const label = teamHubLaunchAgentLabel(projectPath, settings.launchAgentPrefix)
  const plistPath = launchAgentPath(home, label)
  if (
    steps.includes('load') &&
    !schedule.autonomyConfirmed &&
    (await readSchedule(plistPath, schedule)).execute
  )
    throw new Error(
      '--load of an execute LaunchAgent requires --confirm-autonomy-policy or TEAM_HUB_AUTONOMY_CONFIRMED=1.',
    )

  const plist = plistOf(label, request, needs)
  const staleWorkers = () => listStaleWorkers(home, settings.workerLaunchAgentPrefix)
  const staleBefore = await staleWorkers()
  if (steps.includes('print-plist')) needs.print(plist)
  const launchctlResult = await changeAgent(request, { label, plistPath, plist }, launchctl)
  const attempted = steps.includes('cleanup-stale-workers')
  const { removed, failed } = await removeStaleWorkers(attempted ? staleBefore : [], launchctl)

  const held = launchctl.print(label)
  const staleAfter = await staleWorkers()
  const result = {
    ok: failed.length === 0,
    action: AGENT_STEPS.find(step => steps.includes(step)) ?? 'status',
    label,
    plistPath,
    installed: existsSync(plistPath),
    ...(await readSchedule(plistPath, schedule)),
    loaded: held.ok,
    staleWorkerLaunchAgentCountBefore: staleBefore.length,
    staleWorkerLaunchAgentCount: staleAfter.length,
    staleWorkerLaunchAgents: staleAfter,
    staleWorkerCleanup: { attempted, removed, failed },
    removedStaleWorkerLaunchAgentCount: removed.length,
    failedStaleWorkerLaunchAgentCount: failed.length,
    launchctl: launchctlResult,
  }
  const receipt = { ...result, projectPath, home, loadedStatus: held.status }
  return { ...result, receiptPath: await writeReceipt(projectPath, LAUNCH_AGENT, receipt) }
}

/** Answers what launchd said, where it was asked. */
async function changeAgent(
  { projectPath, steps }: AgentRequest,
  { label, plistPath, plist }: Record<'label' | 'plistPath' | 'plist', string>,
  launchctl: Launchctl,
) {
  const load = () => (steps.includes('load') ? launchctl.bootstrap(plistPath) : null)
  const unload = () => (steps.includes('unload') ? launchctl.bootout(label) : null)
  if (steps.includes('install')) {
    for (const folder of [dirname(plistPath), join(projectPath, RUNS_FOLDER)])
      await mkdir(folder, { recursive: true })
    // launchd writes them, and follows any link.
    for (const stream of ['out', 'err']) await refuseOutside(logPath(projectPath, stream))
    await writeFileAtomic(plistPath, plist)
    return load()
  }
  if (!steps.includes('uninstall')) return load() ?? unload()
  const unloaded = unload()
  await rm(plistPath, { force: true })
  return unloaded
}

const logPath = (projectPath: string, stream: string) =>
  join(projectPath, RUNS_FOLDER, `${LAUNCH_AGENT}.${stream}.log`)

function plistOf(
  label: string,
  { projectPath, schedule }: AgentRequest,
  { appPath, scriptWords, maintenanceEnv }: AgentNeeds,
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
    environment: maintainCompanyShapeProof ? maintenanceEnv : undefined,
    intervalMinutes,
    runAtLoad,
    outLog: logPath(projectPath, 'out'),
    errorLog: logPath(projectPath, 'err'),
    workingDirectory: appPath,
  })
}

/** What the installed file says; `asked` stands in for what it doesn't. */
async function readSchedule(plistPath: string, asked: AgentSchedule): Promise<AgentSchedule> {
  const agent = await readLaunchAgent(plistPath)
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
