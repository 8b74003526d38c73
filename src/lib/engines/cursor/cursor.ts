/** Chats on Cursor's agent, which the product calls Nuvro Code Fast. */
import type { Account } from '../../account/account'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { Runs } from '../../application/requests/runs'
import type { BackendClient } from '../../backend/backendClient'
import type { Chat } from '../../chat/chat'
import type { CreditMeters } from '../../cloudEngine/credits/creditMeters'
import type { NuvroCli } from '../../productCli/nuvroCli'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { TurnReceipts } from '../../threads/turnReceipts'
import type { ChatFolder } from '../chatFolder'
import { createSkillListing } from './context/skillListing'
import { createToolContexts } from './context/toolContext'
import { createCursorLane } from './cursorLane'
import type { CursorNeighbours } from './neighbours'
import type { CursorAgentMaker } from './sdk/cursorSdk'

export interface CursorNeeds {
  home: string
  env: NodeJS.ProcessEnv
  hostname: string
  logTelemetry: LogTelemetry
  localEnvValueAsync: (key: string) => Promise<string>
  loadCursorSdkAgentConstructor: () => Promise<CursorAgentMaker>
  account: Pick<Account, 'getConfigPayloadAsync' | 'defaultConfigCwdAsync'>
  backend: Pick<BackendClient, 'apiJson' | 'googleApiJson' | 'streamSseGet'>
  nuvroCli: Pick<
    NuvroCli,
    'spawnNuvroCliAsync' | 'peekNuvroCliReadiness' | 'displayHomePath' | 'buildCursorCliHints'
  >
  chat: Pick<Chat, 'replyTo' | 'markTurnStart' | 'clearRendererSendFailure'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
  activeCursorRuns: Runs['activeCursorRuns']
  meters: Pick<CreditMeters, 'completeCursorCreditMeter'>
  receipts: Pick<TurnReceipts, 'normalizeTurnReceipt'>
  chatFolder: ChatFolder
  isTrusted: FolderTrust['isTrusted']
  hasQuietGit: FolderTrust['hasQuietGit']
  neighbours: CursorNeighbours
  now?: () => number
}

export type Cursor = ReturnType<typeof createCursor>

export function createCursor(needs: CursorNeeds) {
  const toolContexts = createToolContexts(needs)
  return {
    lane: createCursorLane(needs, toolContexts),
    listCursorNuvroSkills: createSkillListing(needs, toolContexts),
  }
}
