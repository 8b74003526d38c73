/** The engines beside Claude Code and Codex: agents that speak the Agent Client Protocol, Devin and Grok. */
import { app } from '../../shell'
import { type AcpEngines, createAcpEngines } from '../lib/engines/acp/acp'
import type { Areas } from '.'
import { acpSlots } from './slots'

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
    claudeAccounts: engines.claude.accounts,
    neighbours: acpSlots(areas),
  })
  for (const lane of acp.lanes) chat.addLane(lane)
  chat.shownChats.watch(acp.rearmThread)
  return acp
}
