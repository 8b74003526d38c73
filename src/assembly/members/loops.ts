/** Waking, stopping and running a teammate, and the work that teammates hand to each other. */
import { type MemberLoops, memberLoopsFeature } from '../../features/members/memberLoops'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import type { Areas } from '..'
import { memberLoopsSlots } from '../slots'

export function assembleMemberLoops(areas: Areas): MemberLoops {
  const { account, application, cloudEngine, launch, memberDesks, members } = areas
  const { productCli, projects, qv, security } = areas

  const loops = memberLoopsFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    hasAutonomyPolicyConfirmation: security.confirmations.hasAutonomyPolicyConfirmation,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    readProjectsAsync: projects.readProjectsAsync,
    runs: application.runs,
    queueFileOperation: launch.files.queueFileOperation,
    nuvroCli: productCli.nuvroCli,
    runProcessCapture: application.runProcessCapture,
    scripts: application.scripts,
    folderTrust: security.folderTrust,
    whoIsIn: account.whoIsIn,
    findQv: qv.findQv,
    desks: memberDesks,
    isLocked: members.memberLifecycle.isLocked,
    postInChat: cloudEngine.postNuvro2BackgroundResult,
    logTelemetry: launch.telemetry.logTelemetry,
    neighbours: memberLoopsSlots(areas),
  })
  // The first window has asked for its project's watches before there was anybody to answer.
  ignoreFailure(() => projects.armMemberTickWatchesForOpenProjects())
  return loops
}
