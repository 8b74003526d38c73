/** Codex, improving a project unattended. */
import { improvementFeature } from '../../features/engines/improvement'
import { isSwitchedOn } from '../../lib/application/settings'
import { createGit } from '../../lib/base/process/git'
import { createImprovementRuns, type ImprovementRuns } from '../../lib/engines/codex/improve/improvementRuns'
import type { Areas } from '..'

export function assembleImprovement({
  application,
  engines,
  launch,
  projects,
  security,
}: Areas): ImprovementRuns {
  const runs = createImprovementRuns({
    env: launch.env,
    runGit: createGit(application.agentPathEnv).runGit,
    runProcessCapture: application.runProcessCapture,
    projects,
    mayTeamWork: security.folderTrust.mayTeamWork,
    codex: { ...engines.forOneRun.codex, resolveModel: engines.codex.resolveDesktopCodexModel },
  })
  const showInternalReceipts = isSwitchedOn(launch.env.TARQUEN_SHOW_INTERNAL_RECEIPTS)
  improvementFeature({ bridge: security.bridge, runs, showInternalReceipts })
  return runs
}
