/** The engines that run at the backend, their credit meters, and the jobs that they hand to this computer. */
import { cloudEngineFeature } from '../../features/cloudEngine/cloudEngine'
import { type CloudEngine, createCloudEngine } from '../../lib/cloudEngine/cloudEngine'
import { withMemberBriefing } from '../../lib/cloudEngine/context/memberBriefing'
import { createCreditsLedger } from '../../lib/cloudEngine/credits/creditsLedger'
import { createBackgroundResults } from '../../lib/cloudEngine/jobs/backgroundResult'
import { createDispatchScout } from '../../lib/cloudEngine/jobs/dispatchScout'
import { projectForMemberRoot } from '../../lib/projects/projectForMemberRoot'
import type { Areas } from '..'
import { cloudEngineSlots } from '../slots'

export interface CloudEngineArea extends Pick<CloudEngine, 'meters' | 'resolveNuvro2BackendUrl'> {
  ledger: ReturnType<typeof createCreditsLedger>
  withMemberBriefing: typeof withMemberBriefing
  runNuvro2DispatchScout: ReturnType<typeof createDispatchScout>
  postNuvro2BackgroundResult: ReturnType<typeof createBackgroundResults>
}

export function assembleCloudEngine(areas: Areas): CloudEngineArea {
  const { account, application, backend, chat, engines, productCli, projects, security, threads } = areas
  const { dataFolder, env, machine, telemetry } = areas.launch

  const cloudEngine = createCloudEngine({
    env,
    machine,
    logTelemetry: telemetry.logTelemetry,
    backend,
    account,
    chat: chat.turns,
    requests: application.requests,
    receipts: threads.receipts,
    integrationsStatus: areas.integrations.status,
    chatFolder: engines.chatFolder,
    folderTrust: security.folderTrust,
    isPathReadableAsync: security.fileAccess.isPathReadableAsync,
    resolveDesktopCodexModel: engines.codex.resolveDesktopCodexModel,
    neighbours: cloudEngineSlots(areas),
  })
  cloudEngineFeature({ bridge: security.bridge, cloudEngine, addLane: chat.addLane })
  application.beforeQuit.push(cloudEngine.meters.reported)

  return {
    meters: cloudEngine.meters,
    resolveNuvro2BackendUrl: cloudEngine.resolveNuvro2BackendUrl,
    ledger: createCreditsLedger({ env, dataFolder }),
    withMemberBriefing,
    runNuvro2DispatchScout: createDispatchScout({
      nuvroCli: productCli.nuvroCli,
      agentPathEnv: application.agentPathEnv,
    }),
    postNuvro2BackgroundResult: createBackgroundResults({
      projectForMemberRoot: async folder => projectForMemberRoot(await projects.readProjectsAsync(), folder),
      updateThreadFile: threads.updateThreadFile,
      wasDeleted: threads.wasDeleted,
      broadcastChatEvent: threads.broadcastChatEvent,
    }),
  }
}
