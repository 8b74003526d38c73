import { createPainFinder, type PainFinder } from '../../lib/pains/finder/painFinder'
import { createGateSweep } from '../../lib/pains/gateSweep/gateSweep'
import { createCodeHost } from '../../lib/pains/handoff/codeHost'
import { createPainHandoff } from '../../lib/pains/handoff/painHandoff'
import { createTaskTool } from '../../lib/pains/handoff/taskTool'
import { findTeamRoot } from '../../lib/pains/handoff/teamRoot'
import { resolveProjectDirectoryAsync } from '../../lib/projects/projectPaths'
import { loadMacSleepWindows } from '../../lib/telemetry/stalls/sleepGap'
import type { Areas } from '..'

export function assemblePainFinder({
  application,
  launch,
  productCli,
  projects,
  security,
}: Areas): PainFinder {
  const { dataFolder, env, machine } = launch
  const { agentPathEnv, runProcessCapture, settings } = application

  async function listProjectRoots() {
    const local = (await projects.readProjectsAsync()).filter(({ kind }) => kind !== 'cloud')
    return Promise.all(local.map(({ path }) => resolveProjectDirectoryAsync(path)))
  }
  const resolveTeamRoot = () =>
    findTeamRoot({ env, listProjectRoots, isTrusted: security.folderTrust.isTrusted })

  return createPainFinder({
    dataFolder,
    personName: settings.personName,
    loadSleepWindows: () => loadMacSleepWindows({ machine, runProcessCapture }),
    sweep: createGateSweep({ dataFolder, resolveTeamRoot, agentPathEnv, runProcessCapture }),
    handoff: createPainHandoff({
      dataFolder,
      resolveTeamRoot,
      tasks: createTaskTool(productCli.nuvroCli.spawnNuvroCliAsync),
      codeHost: createCodeHost(runProcessCapture),
      agentCommitEmail: settings.agentCommitEmail,
    }),
  })
}
