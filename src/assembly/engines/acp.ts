/** The engines beside Claude Code and Codex: agents that speak the Agent Client Protocol, Devin and Grok. */
import { app } from '../../../shell'
import { acpGatesFeature } from '../../features/engines/acpGates'
import { type AcpEngines, createAcpEngines } from '../../lib/engines/acp/acp'
import { createAcpGates } from '../../lib/engines/acp/gates/acpGates'
import type { Areas } from '..'
import { acpSlots } from '../slots'

export function assembleAcp(areas: Areas): AcpEngines {
  const { application, chat, engines, launch } = areas
  const acp = createAcpEngines({
    home: launch.home,
    env: launch.env,
    appFolder: launch.appPath,
    appVersion: app.getVersion(),
    userDataFolder: app.getPath('userData'),
    logTelemetry: launch.telemetry.logTelemetry,
    queueFileOperation: launch.files.queueFileOperation,
    agentPathEnv: application.agentPathEnv,
    runProcessCapture: application.runProcessCapture,
    requests: application.requests,
    runningWork: application.runningWork,
    chat: chat.turns,
    isChatOpen: chat.shownChats.isShown,
    programs: engines.programs,
    search: engines.search,
    chatFolder: engines.chatFolder,
    folderTrust: areas.security.folderTrust,
    claudeAccounts: engines.claude.accounts,
    whoIsIn: areas.account.whoIsIn,
    neighbours: acpSlots(areas),
  })
  for (const lane of acp.lanes) chat.addLane(lane)
  chat.shownChats.watch(acp.rearmThread)
  acpGatesFeature({
    bridge: areas.security.bridge,
    gates: createAcpGates({
      scripts: application.scripts,
      safeProjectPathAsync: areas.projects.safeProjectPathAsync,
      defaultConfigCwdAsync: areas.account.defaultConfigCwdAsync,
    }),
  })
  return acp
}
