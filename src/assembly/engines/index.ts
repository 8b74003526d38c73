/** Claude Code and Codex, and what is known of every engine on this computer. */
import { enginesFeature } from '../../features/engines/engines'
import { createEngines, type Engines } from '../../lib/engines/engines'
import type { EarlyAreas } from '..'
import { enginesSlots } from '../slots'

export function assembleEngines(areas: EarlyAreas): Engines {
  const { account, application, chat, launch, projects, security } = areas
  const engines = createEngines({
    home: launch.home,
    env: launch.env,
    appFolder: launch.appPath,
    logTelemetry: launch.telemetry.logTelemetry,
    queueFileOperation: launch.files.queueFileOperation,
    settings: application.settings,
    agentPathEnv: application.agentPathEnv,
    runProcessCapture: application.runProcessCapture,
    requests: application.requests,
    runningWork: application.runningWork,
    chat: chat.turns,
    account,
    fileAccess: security.fileAccess,
    folderTrust: security.folderTrust,
    projectPaths: projects,
    neighbours: enginesSlots(areas),
  })
  enginesFeature({ bridge: security.bridge, engines, ownership: chat.ownership, addLane: chat.addLane })
  return engines
}
