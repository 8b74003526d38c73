/** Steers a project's team loop: its pause switch, its runs, and its launch agent. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../lib/security/folderTrust/folderTrust'
import type { BoundedRuns } from '../../lib/teamHub/loop/control/boundedRuns'
import type { DurationRuns } from '../../lib/teamHub/loop/control/durationRuns'
import type { LoopRequest } from '../../lib/teamHub/loop/control/loopRequest'
import type { PauseSwitch } from '../../lib/teamHub/loop/control/pauseSwitch'
import type { InProject } from './projectRequest'

export interface TeamLoopNeeds {
  bridge: MainBridge
  inProject: InProject
  pauseSwitch: PauseSwitch
  boundedRuns: BoundedRuns
  durationRuns: DurationRuns
  trustForTeam: FolderTrust['trustForTeam']
}

const NOT_PAUSED = { empty: { paused: false, reason: '' } }
const NOT_FOUND = { empty: { found: false } }
const CONFIRMED = { scope: 'team-hub-loop-execute' } as const

const NOT_INSTALLED = { installed: false }
const NOT_LOADED = { installed: false, loaded: false }
const AGENT_REQUESTS = [
  ['getTeamHubLaunchAgentStatus', 'status', undefined, NOT_INSTALLED],
  ['installTeamHubLaunchAgent', 'install', 'team-hub-launch-agent-install', NOT_INSTALLED],
  ['loadTeamHubLaunchAgent', 'load', 'team-hub-launch-agent-load', NOT_LOADED],
  ['unloadTeamHubLaunchAgent', 'unload', 'team-hub-launch-agent-unload', NOT_LOADED],
  ['cleanupStaleTeamHubWorkerLaunchAgents', 'cleanUp', 'team-hub-launch-agent-cleanup', NOT_INSTALLED],
] as const

export function teamLoopFeature({
  bridge,
  inProject,
  pauseSwitch,
  boundedRuns,
  durationRuns,
  trustForTeam,
}: TeamLoopNeeds): void {
  bridge.handle('getTeamHubLoopControl', (payload, message) =>
    inProject(payload, message, NOT_PAUSED, pauseSwitch.status),
  )
  bridge.handle('setTeamHubLoopControl', (payload, message) =>
    inProject(payload, message, NOT_PAUSED, root => pauseSwitch.change(root, payload)),
  )

  bridge.handle('runTeamHubLoopOnce', (payload, message) =>
    inProject(payload, message, payload?.execute ? CONFIRMED : {}, root =>
      boundedRuns.runOnce(root, payload),
    ),
  )
  bridge.handle('runTeamHubLoopCadence', (payload, message) =>
    inProject(payload, message, payload?.execute ? CONFIRMED : {}, root =>
      boundedRuns.runCadence(root, payload),
    ),
  )

  // This run goes on unwatched, so even a dry run needs a confirmation.
  bridge.handle('startTeamHubLoopDuration', (payload, message) =>
    inProject(payload, message, CONFIRMED, root => durationRuns.startTeamHubDurationRun(root, payload)),
  )
  bridge.handle('getTeamHubLoopDurationStatus', (payload, message) =>
    inProject(payload, message, NOT_FOUND, durationRuns.readTeamHubDurationStatus),
  )
  bridge.handle('stopTeamHubLoopDuration', (payload, message) =>
    inProject(payload, message, NOT_FOUND, durationRuns.stopTeamHubDurationRun),
  )

  for (const [member, step, scope, empty] of AGENT_REQUESTS)
    bridge.handle(member, (payload, message) =>
      inProject(payload, message, { scope, empty }, async root => {
        if (step === 'install' && !(await trustForTeam(root, message.sender)))
          return { ...empty, ...refuse(TEAM_NOT_TRUSTED) }
        return boundedRuns.launchAgent[step](root, payload as LoopRequest)
      }),
    )
}
