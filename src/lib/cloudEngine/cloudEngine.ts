import type { Account } from '../account/account'
import type { RequestRegistry } from '../application/requests/requestRegistry'
import type { BackendClient } from '../backend/backendClient'
import type { Machine } from '../base/machine'
import type { Chat } from '../chat/chat'
import type { ChatFolder } from '../engines/chatFolder'
import type { IntegrationsStatusStore } from '../integrations/connections/statusCache'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import type { TurnReceipts } from '../threads/turnReceipts'
import { createBusinessChatLane } from './agents/businessChatLane'
import { createQuickChatLane } from './agents/quickChatLane'
import { createBackendChoice } from './backendChoice'
import { createConnectionsLoader } from './context/loadConnections'
import { createNuvro2BudgetStopMemory } from './context/workContinuation'
import { createCreditMeters } from './credits/creditMeters'
import { createModelAvailability } from './modelAvailability'
import type { CloudEngineNeighbours } from './neighbours'
import { createCloudEngineLane } from './turn/cloudEngineLane'

export interface CloudEngineNeeds {
  env: NodeJS.ProcessEnv
  machine: Machine
  logTelemetry: LogTelemetry
  backend: BackendClient
  account: Pick<Account, 'getConfigPayloadAsync' | 'mainAccountForRequest' | 'getDefaultAgentId'>
  chat: Chat
  requests: RequestRegistry
  receipts: TurnReceipts
  integrationsStatus: IntegrationsStatusStore
  chatFolder: ChatFolder
  folderTrust: Pick<FolderTrust, 'askBeforeCommands'>
  isPathReadableAsync: (path: string) => Promise<boolean>
  resolveDesktopCodexModel: (model?: string) => Promise<string>
  neighbours: CloudEngineNeighbours
}

/** What the steps of a turn get to work with. */
export type TurnTools = CloudEngineNeeds & ReturnType<typeof toolsFor>

export type CloudEngine = ReturnType<typeof createCloudEngine>

/** The engines that run at the backend: our own, the person's cloud agents, and the computers of businesses. */
export function createCloudEngine(needs: CloudEngineNeeds) {
  const { account, backend } = needs
  const tools = toolsFor(needs)
  return {
    lanes: [
      createCloudEngineLane({ ...needs, ...tools }),
      createQuickChatLane(needs),
      createBusinessChatLane(needs),
    ],
    meters: tools.meters,
    resolveNuvro2BackendUrl: tools.backends.resolveNuvro2BackendUrl,
    getNuvro2ModelAvailability: createModelAvailability({
      getConfigPayloadAsync: account.getConfigPayloadAsync,
      apiJson: backend.apiJson,
    }),
  }
}

function toolsFor(needs: CloudEngineNeeds) {
  const { env, logTelemetry } = needs
  const { apiJson } = needs.backend
  const { getConfigPayloadAsync } = needs.account
  return {
    backends: createBackendChoice({ env, apiJson, logTelemetry }),
    meters: createCreditMeters({ getConfigPayloadAsync, apiJson, logTelemetry }),
    loadConnectionContext: createConnectionsLoader(needs),
    nuvro2BudgetStops: createNuvro2BudgetStopMemory(),
  }
}
