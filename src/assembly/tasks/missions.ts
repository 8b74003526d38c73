/** Missions: the command-line tool's runs, and the blocks of documents. */
import { resolve } from 'node:path'
import { missionsFeature } from '../../features/tasks/missions'
import { createGit } from '../../lib/base/process/git'
import { folderOf } from '../../lib/projects/projectPaths'
import { createMissionBlocks } from '../../lib/tasks/missions/block/missionBlocks'
import { createMissionRuns } from '../../lib/tasks/missions/missionRuns'
import type { Areas } from '..'

export function assembleMissions(areas: Areas): void {
  const { application, engines, launch, memberLoops, notifications, productCli, projects, security } = areas
  const { safeProjectPathAsync } = projects
  const { activeMissionRuns } = application.runs

  missionsFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    hasAutonomyPolicyConfirmation: security.confirmations.hasAutonomyPolicyConfirmation,
    safeProjectPathAsync,
    runs: createMissionRuns({
      startWork: memberLoops.startWork,
      nuvroCli: productCli.nuvroCli,
      activeMissionRuns,
      noteMissionRunExit: notifications.sources.noteMissionRunExit,
    }),
    blocks: createMissionBlocks({
      env: launch.env,
      askClaude: engines.forOneRun.claude.ask,
      runGit: createGit(application.agentPathEnv).runGit,
      safeProjectPathAsync,
      readProjectsAsync: projects.readProjectsAsync,
    }),
    logTelemetry: launch.telemetry.logTelemetry,
  })
  application.runningWork.listWith(project =>
    [...activeMissionRuns.values()]
      .filter(({ root }) => !project || resolve(root) === folderOf(project))
      .map(({ missionId, child }) => ({
        what: `the mission “${missionId}”`,
        end: () => child?.kill('SIGTERM'),
      })),
  )
}
