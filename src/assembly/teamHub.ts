/** The loop that keeps a project's whole team at work, and what it has got done. */
import { commanderSupervisorFeature } from '../features/teamHub/commanderSupervisor'
import { createProjectRequest } from '../features/teamHub/projectRequest'
import { teamActivityFeature } from '../features/teamHub/teamActivity'
import { teamLoopFeature } from '../features/teamHub/teamLoop'
import { protectedProjectFolderForPath } from '../lib/projects/protectedFolders'
import { type BoundedRuns, createBoundedRuns } from '../lib/teamHub/loop/control/boundedRuns'
import { createDurationRuns, type DurationRuns } from '../lib/teamHub/loop/control/durationRuns'
import { createLoopFiles } from '../lib/teamHub/loop/control/loopFiles'
import { createLoopWork } from '../lib/teamHub/loop/control/loopWork'
import { createPauseSwitch, type PauseSwitch } from '../lib/teamHub/loop/control/pauseSwitch'
import { createLoopResume } from '../lib/teamHub/loop/control/resume'
import { createLoopState } from '../lib/teamHub/loopState'
import type { Areas } from '.'

export interface TeamHubArea {
  pauseSwitch: PauseSwitch
  boundedRuns: BoundedRuns
  durationRuns: DurationRuns
  /** Settles when this launch has tried to bring back a loop that was left on. */
  loopResumeAttempted: Promise<void>
}

export function assembleTeamHub(areas: Areas): TeamHubArea {
  const { account, application, launch, projects, security, windows } = areas
  const { appPath, env, home, machine } = launch
  const { logTelemetry } = launch.telemetry
  const { agentPathEnv, scripts } = application
  const { bridge } = security
  const { safeProjectPathAsync } = projects
  const isSelfTest = env.TARQUEN_TEAM_HUB_COMMAND_SMOKE === '1'

  const files = createLoopFiles(launch.files)
  const loopState = createLoopState({ home, queueFileOperation: launch.files.queueFileOperation })
  const { folderTrust } = security
  const actedIn = new Set<string>()
  const needs = { appPath, scripts, agentPathEnv, files, loopState, isSelfTest, folderTrust, actedIn }
  const boundedRuns = createBoundedRuns(needs)
  const durationRuns = createDurationRuns({ ...needs, whoIsIn: account.whoIsIn })
  const pauseSwitch = createPauseSwitch(files, durationRuns.letComeBack)

  const inProject = createProjectRequest({
    isTrustedSender: security.isTrustedSender,
    hasAutonomyPolicyConfirmation: security.confirmations.hasAutonomyPolicyConfirmation,
    safeProjectPathAsync,
  })
  teamLoopFeature({
    bridge,
    inProject,
    pauseSwitch,
    boundedRuns,
    durationRuns,
    trustForTeam: folderTrust.trustForTeam,
  })
  teamActivityFeature({ bridge, inProject, home, logTelemetry })
  commanderSupervisorFeature({ bridge, inProject, files })

  const resume = createLoopResume({
    loopState,
    resumeDurationRun: durationRuns.resumeDurationRun,
    safeProjectPathAsync,
    readFilePermissionMomentState: security.permissionMoment.readFilePermissionMomentState,
    protectedProjectFolderForPath: path => protectedProjectFolderForPath(path, home, machine.platform),
    logTelemetry,
  })
  const watchdog = resume.start()
  windows.accompany({
    // The first window opens before the resume was tried.
    firstLoaded: ({ webContents: page }) =>
      void watchdog.attempted.then(async () => {
        const folder = !page.isDestroyed() && resume.takeDeferredFolder()
        if (folder) await projects.maybeEmitFilePermissionMoment(page, folder, 'loop_resume')
      }),
  })
  application.runningWork.listWith(
    createLoopWork({
      durationRuns,
      launchAgent: machine.platform === 'darwin' ? boundedRuns.launchAgent : undefined,
    }),
  )
  application.runningWork.enter('teamHubRuns', {
    end() {
      watchdog.stop()
      const ended = durationRuns.end()
      application.beforeQuit.push(() => ended)
    },
  })

  return { pauseSwitch, boundedRuns, durationRuns, loopResumeAttempted: watchdog.attempted }
}
