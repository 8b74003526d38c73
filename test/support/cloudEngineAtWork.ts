/** The engines at the backend as the application puts them together: somebody is signed in, with a project and a window. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { vi } from 'vitest'
import type { Payload } from '../../bridge/main'
import { cloudEngineFeature } from '../../src/features/cloudEngine/cloudEngine'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { pathIsUnder } from '../../src/lib/base/files/pathIsUnder'
import { detectMachine } from '../../src/lib/base/machine'
import { createCloudEngine } from '../../src/lib/cloudEngine/cloudEngine'
import type { CloudEngineNeighbours, RemoteToolCall } from '../../src/lib/cloudEngine/neighbours'
import { createCheckpoints } from '../../src/lib/engines/qv/checkpoints'
import { createIntegrationsStatusCache } from '../../src/lib/integrations/connections/statusCache'
import { createTurnReceipts } from '../../src/lib/threads/turnReceipts'
import type { NuvroTurnReceipt } from '../../src/types'
import { asCloud } from '../fakes/backend/routes/cloudEngine'
import { signInOf } from '../fakes/backend/tokens'
import { accountAtWork } from './account'
import { documentStore } from './documentStore'
import { enginesAtWork } from './enginesAtWork'

export const TURN_ROUTE = 'POST /api/nuvro2/turn'

export async function cloudEngineAtWork({ isLoopback = false, machine = detectMachine({}) } = {}) {
  const { account, backend, client, requestsTo, writeCredentials } = await accountAtWork()
  writeCredentials(signInOf('ann'))
  const { road, engines, home, project, requests, ...window } = enginesAtWork()
  const { queueFileWrite } = createFileQueue()
  const receiptsFolder = join(home, 'receipts')
  const integrationsStatus = createIntegrationsStatusCache({ home, queueFileWrite })

  /** The tools that the backend asked for. They don't run. */
  const relayed: RemoteToolCall[] = []
  const neighbours: CloudEngineNeighbours = {
    desktopTools: {
      handleNuvro2RemoteToolCall: call => relayed.push(call),
      mergeDesktopToolEvents: (receipt, tool_events, diffs) =>
        tool_events.length > 0 ? { ...receipt, tool_events, diffs } : receipt,
      createTurnCheckpoint: createCheckpoints(home, documentStore()).createTurnCheckpoint,
    },
    computerUse: { turnFields: async () => ({ computer_use_setup: 'off' }) },
    google: { googleContextForSender: async () => ({ ok: true }) },
    messages: { buildFastLocalIMessageStatus: () => ({ connected: true }) },
    businesses: { fetchCloudWorkspaces: async () => [{ businessId: 'own-claude', authMode: 'claude_app' }] },
  }

  const askBeforeCommands = vi.fn(async () => false)

  const cloudEngine = createCloudEngine({
    env: isLoopback ? { TESTING: '1' } : { TARQUEN_NUVRO2_BACKEND_URL: asCloud(backend.url) },
    machine,
    logTelemetry: road.logTelemetry,
    backend: client,
    account,
    chat: road.chatTurns,
    requests,
    receipts: createTurnReceipts({
      receiptsFolder,
      queueFileWrite,
      logTelemetry: road.logTelemetry,
      sendChatEvent: road.chatTurns.sendChatEvent,
      showInternalReceipts: false,
    }),
    integrationsStatus,
    chatFolder: engines.chatFolder,
    folderTrust: { askBeforeCommands },
    isPathReadableAsync: async path => pathIsUnder(path, project),
    resolveDesktopCodexModel: engines.codex.resolveDesktopCodexModel,
    neighbours,
  })
  cloudEngineFeature({ ...road, cloudEngine })

  const logged = (kind: string) => window.telemetry.filter(line => line.kind === kind)

  /** Starts a turn of the cloud engine, with tools. */
  function ask(message: string, start: Partial<Payload<'startNuvro2Chat'>> = {}) {
    const turn = window.chat({ message, model: 'nuvro:pro', useTools: true, ...start }, 'startNuvro2Chat')
    const file = join(receiptsFolder, start.threadId ?? 't1', `${turn.requestId}.json`)
    return {
      ...turn,
      /** The request's body, once the turn is over. */
      async body() {
        await turn.over()
        return requestsTo(TURN_ROUTE).at(-1)!.body as Record<string, unknown> & { message: string }
      },
      /** Read from disk, once the last logged one is there. */
      receipt: (): Promise<NuvroTurnReceipt> =>
        vi.waitFor(() => {
          const receipt = JSON.parse(readFileSync(file, 'utf8'))
          const last = logged('turn_receipt').findLast(({ requestId }) => requestId === turn.requestId)
          if (receipt.status !== last?.status) throw new Error('An earlier receipt is still there.')
          return receipt
        }, 10_000),
    }
  }

  /** A file in the project; answers its path. */
  function write(file: string, content: string | Buffer): string {
    const path = join(project, file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
    return path
  }

  const { meters } = cloudEngine
  return {
    ...{ ...window, ask, askBeforeCommands, backend, home, logged, meters, project },
    ...{ relayed, requests, requestsTo, write },
  }
}
