/** What most areas work with: settings, programs, the backend, the list of projects, and the registry of running work. */
import { app } from '../../shell'
import type { Account } from '../lib/account/account'
import { createDataFolder } from '../lib/application/dataFolder'
import { createRequestRegistry } from '../lib/application/requests/requestRegistry'
import { createRunningWork } from '../lib/application/requests/runningWork'
import { createRuns } from '../lib/application/requests/runs'
import { readSettings } from '../lib/application/settings'
import { createBackendClient } from '../lib/backend/backendClient'
import { createAgentPathEnv } from '../lib/base/process/agentPathEnv'
import { createProcessCapture } from '../lib/base/process/runProcessCapture'
import type { Chat } from '../lib/chat/chat'
import { createNuvroCli } from '../lib/productCli/nuvroCli'
import { noNeighbours } from '../lib/projects/neighbours'
import { createProjectList } from '../lib/projects/projectList'
import { createProjectPaths } from '../lib/projects/projectPaths'
import { createProjectSetup } from '../lib/projects/setup/projectSetup'
import type { Launch } from '../main'

export type Services = ReturnType<typeof assembleServices>

export interface MadeLater {
  account: () => Account
  chat: () => Chat
}

export function assembleServices(launch: Launch, { account, chat }: MadeLater) {
  const { appPath, dataFolder, env, files, home, telemetry } = launch
  const settings = readSettings(env)

  const runningWork = createRunningWork()
  const requests = createRequestRegistry({ runningWork, startedTurns: chat })
  requests.startPruning()
  createRuns(runningWork)

  const nuvroCli = createNuvroCli({
    home,
    env,
    settings,
    appFolder: appPath,
    findNodeBinaryAsync: async () => process.execPath,
  })
  const projectSetup = createProjectSetup({ home, env, settings, version: app.getVersion(), nuvroCli })
  const folders = createDataFolder({
    home,
    env,
    layProjectSkeleton: projectSetup.ensureBundledNuvroProjectSetup,
  })
  const agentPathEnv = createAgentPathEnv({ home, env })

  const projectsNeighbours = { ...noNeighbours }
  const projectList = createProjectList({ dataFolder, ...files, neighbours: projectsNeighbours })

  return {
    settings,
    runningWork,
    requests,
    nuvroCli,
    projectSetup,
    ...folders,
    agentPathEnv,
    runProcessCapture: createProcessCapture({ agentPathEnv, ...folders }),
    backend: createBackendClient({
      ...telemetry,
      nuvroSession: () => account().nuvroSession,
      googleSessionGuard: () => undefined,
    }),
    projectsNeighbours,
    projectList,
    projectPaths: createProjectPaths({ ...projectList, neighbours: projectsNeighbours }),
  }
}
