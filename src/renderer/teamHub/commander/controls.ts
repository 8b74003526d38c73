/** The lines that the Commander carries out itself. They make no task, and end in a receipt even when they fail. */
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import {
  durationStatusReceipt,
  durationStopReceipt,
  type Heartbeat,
  loopSwitchReceipt,
  supervisorControlReceipt,
} from '../../../lib/teamHub/commander/controls/loopReceipts'
import * as lines from '../../../lib/teamHub/commander/controls/parseControl'
import * as scheduler from '../../../lib/teamHub/commander/controls/schedulerReceipts'
import { afterControl } from '../../../lib/teamHub/commander/supervisor/record'
import type { AutonomyPolicyScope } from '../../../types'
import { confirmAutonomy } from '../../security/confirmAutonomy'
import type { ChildWorkers } from './childWorker'
import type { CommanderLog, CommanderProject } from './commanderLog'

type Control = () => Promise<string>

export interface ControlNeeds {
  bridge: Bridge
  log: CommanderLog
  workers: Pick<ChildWorkers, 'stop'>
}

/** Undefined unless it is a control. */
export function controlFor(
  text: string,
  project: CommanderProject,
  { bridge, log, workers }: ControlNeeds,
): Control | undefined {
  const projectPath = project.path ?? ''
  const allowed = async (scope: AutonomyPolicyScope) => ({
    projectPath,
    confirmAutonomyPolicy: await confirmAutonomy(bridge, scope),
  })

  const ask = <Answer>(request: () => Promise<Answer>) =>
    (projectPath ? request() : Promise.reject(new Error('No local project path is available.'))).catch(
      error => ({ ok: false, installed: false, error: messageOf(error) }),
    )

  async function beat({
    execute,
    limit,
    ticks,
    minutes,
    infinite,
  }: lines.SupervisorControl): Promise<Heartbeat> {
    if (!execute) return bridge.runTeamHubLoopOnce({ projectPath, execute, limit })
    const request = { ...(await allowed('team-hub-loop-execute')), execute }
    if (infinite || minutes > 0) {
      // A paused loop would end it before the first pass.
      const { ok, error } = await bridge.setTeamHubLoopControl({
        projectPath,
        action: 'resume',
        actor: 'human',
      })
      if (!ok) return { ok: false, error }
      return bridge.startTeamHubLoopDuration({
        ...request,
        ...(infinite ? { mode: 'infinity' } : { minutes }),
      })
    }
    return ticks > 1
      ? bridge.runTeamHubLoopCadence({ ...request, ticks, limit })
      : bridge.runTeamHubLoopOnce({ ...request, limit })
  }

  async function steer(control: lines.SupervisorControl): Promise<string> {
    const { decision } = control
    const known = log.supervisorOf(project.id)
    if (known) await log.changeSupervisor(project, afterControl(known, decision))
    if (decision === 'stop') {
      workers.stop(project.id)
      // Also ends a loop that runs until the person says stop.
      const run = projectPath && (await ask(() => bridge.stopTeamHubLoopDuration(projectPath)))
      if (run && (!run.ok || ('stopped' in run && run.stopped))) return durationStopReceipt(run)
    }
    const heartbeat = decision === 'next' ? await ask(() => beat(control)) : undefined
    return supervisorControlReceipt(log.supervisorOf(project.id), decision, heartbeat)
  }

  const approved = (
    step: 'install' | 'load' | 'unload' | 'cleanup',
    request: Bridge['loadTeamHubLaunchAgent'],
  ) => ask(async () => request(await allowed(`team-hub-launch-agent-${step}`)))

  const turnLoop = (action: 'pause' | 'resume') =>
    ask(() =>
      bridge.setTeamHubLoopControl({
        projectPath,
        action,
        actor: 'human',
        reason: 'Paused by the Commander.',
      }),
    ).then(loopSwitchReceipt)

  const controls: [(text: string) => boolean, Control][] = [
    [
      lines.isAlwaysOnStatusCommand,
      async () =>
        scheduler.alwaysOnStatusReceipt(
          await ask(() => bridge.getTeamHubLaunchAgentStatus(projectPath)),
          project,
        ),
    ],
    [
      lines.isAlwaysOnInstallApproval,
      async () =>
        scheduler.alwaysOnInstallReceipt(
          await approved('install', request =>
            bridge.installTeamHubLaunchAgent({
              ...request,
              intervalMinutes: scheduler.INSTALLED_INTERVAL_MINUTES,
            }),
          ),
          project,
        ),
    ],
    [
      lines.isAlwaysOnLoadApproval,
      () => approved('load', bridge.loadTeamHubLaunchAgent).then(scheduler.alwaysOnLoadReceipt),
    ],
    [
      lines.isAlwaysOnUnloadApproval,
      () => approved('unload', bridge.unloadTeamHubLaunchAgent).then(scheduler.alwaysOnUnloadReceipt),
    ],
    [
      lines.isAlwaysOnCleanupApproval,
      () =>
        approved('cleanup', bridge.cleanupStaleTeamHubWorkerLaunchAgents).then(
          scheduler.alwaysOnCleanupReceipt,
        ),
    ],
    [
      lines.isDurationStatusCommand,
      async () => {
        const [status, pulse] = await Promise.all([
          ask(() => bridge.getTeamHubLoopDurationStatus(projectPath)),
          bridge.getTeamLoopPulse(projectPath).catch(() => undefined),
        ])
        return durationStatusReceipt(status, pulse && 'state' in pulse ? pulse : undefined)
      },
    ],
    [
      lines.isDurationStopCommand,
      () => ask(() => bridge.stopTeamHubLoopDuration(projectPath)).then(durationStopReceipt),
    ],
    [lines.isLoopPauseCommand, () => turnLoop('pause')],
    [lines.isLoopResumeCommand, () => turnLoop('resume')],
  ]
  const control = lines.parseSupervisorControlCommand(text)
  return control ? () => steer(control) : controls.find(([isFor]) => isFor(text))?.[1]
}
