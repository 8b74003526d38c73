/** What most areas work with: settings, the data folder, child processes, and the registry of running work. */
import { createDataFolder, type DataFolder } from '../lib/application/dataFolder'
import { createRequestRegistry, type RequestRegistry } from '../lib/application/requests/requestRegistry'
import { createRunningWork, type RunningWork } from '../lib/application/requests/runningWork'
import { createRuns, type Runs } from '../lib/application/requests/runs'
import { readSettings, type Settings } from '../lib/application/settings'
import { type AgentPathEnv, createAgentPathEnv } from '../lib/base/process/agentPathEnv'
import { createProcessCapture, type RunProcessCapture } from '../lib/base/process/runProcessCapture'
import { createScriptLauncher, type ScriptLauncher } from '../lib/base/process/scriptLauncher'
import { tiedChildrenEnded } from '../lib/base/process/tiedChild'
import type { EarlyAreas } from '.'
import { applicationSlots } from './slots'

export interface ApplicationArea {
  settings: Settings
  folders: DataFolder
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
  scripts: ScriptLauncher
  runningWork: RunningWork
  requests: RequestRegistry
  runs: Runs
  /** What a quit waits for, for some seconds in all. An area adds its own. The pages have said their last words by then. */
  beforeQuit: (() => Promise<unknown>)[]
}

export function assembleApplication(areas: EarlyAreas): ApplicationArea {
  const { appPath, env, home } = areas.launch
  const folders = createDataFolder({
    home,
    env,
    layProjectSkeleton: folder => areas.productCli.projectSetup.ensureBundledNuvroProjectSetup(folder),
  })
  const agentPathEnv = createAgentPathEnv({ home, env })
  const runProcessCapture = createProcessCapture({
    agentPathEnv,
    defaultSpawnCwdAsync: folders.defaultSpawnCwdAsync,
  })
  const runningWork = createRunningWork()
  const requests = createRequestRegistry({
    runningWork,
    startedTurns: () => areas.chat.turns,
    endComputerUseTurn: applicationSlots(areas).endComputerUseTurn,
  })
  requests.startPruning()

  return {
    settings: readSettings(env),
    folders,
    agentPathEnv,
    runProcessCapture,
    scripts: createScriptLauncher({ appPath, agentPathEnv, runProcessCapture }),
    runningWork,
    requests,
    runs: createRuns(runningWork),
    beforeQuit: [tiedChildrenEnded],
  }
}
