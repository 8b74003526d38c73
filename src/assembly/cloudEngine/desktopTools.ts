/** The tools that the cloud engine has this computer run: files, the shell, the product's command-line tool. */
import { createDesktopTools, type DesktopTools } from '../../lib/cloudEngine/tools/desktopTools'
import { createAgentAppHands } from '../../lib/engines/localTools/agentAppHands'
import type { Areas } from '..'
import { desktopToolsSlots } from '../slots'

export function assembleDesktopTools(areas: Areas): DesktopTools {
  const { account, application, backend, cloudEngine, launch } = areas
  const { google, ...neighbours } = desktopToolsSlots(areas)

  const desktopTools = createDesktopTools({
    home: launch.home,
    env: launch.env,
    machine: launch.machine,
    logTelemetry: launch.telemetry.logTelemetry,
    agentPathEnv: application.agentPathEnv,
    gitEnv: areas.security.folderTrust.gitEnv,
    apiJson: backend.apiJson,
    nuvroCli: areas.productCli.nuvroCli,
    checkpoints: areas.qv.checkpoints,
    changeMarkdown: areas.docs.store.changeMarkdown,
    runNuvro2DispatchScout: cloudEngine.runNuvro2DispatchScout,
    postNuvro2BackgroundResult: cloudEngine.postNuvro2BackgroundResult,
    runAgentAppHands: createAgentAppHands({
      googleSessionGuard: google.googleSessionGuard,
      createDesktopCalendarEvent: google.createDesktopCalendarEvent,
      getConfigPayloadAsync: account.getConfigPayloadAsync,
      googleApiJson: backend.googleApiJson,
    }),
    neighbours,
  })
  application.runningWork.enter('relayedCommands', { end: desktopTools.endCommands })
  return desktopTools
}
