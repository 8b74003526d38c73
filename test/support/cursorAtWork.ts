/** The Cursor lane with a signed-in person, the stand-ins of backend and command-line tool, and one window. */
import { expect, vi } from 'vitest'
import { createRequestRegistry } from '../../src/lib/application/requests/requestRegistry'
import { createRunningWork } from '../../src/lib/application/requests/runningWork'
import { createRuns } from '../../src/lib/application/requests/runs'
import { createAbortChatRequest } from '../../src/lib/chat/abortChatRequest'
import { createChat } from '../../src/lib/chat/chat'
import { createWindowChatOwnership } from '../../src/lib/chat/ownership/windowChatOwnership'
import { createCreditMeters } from '../../src/lib/cloudEngine/credits/creditMeters'
import { createChatFolder } from '../../src/lib/engines/chatFolder'
import { type CursorNeeds, createCursor } from '../../src/lib/engines/cursor/cursor'
import type { CursorAgentMaker } from '../../src/lib/engines/cursor/sdk/cursorSdk'
import { loadCursorSdkAgentConstructor } from '../../src/lib/engines/cursor/sdk/loadSdk'
import { createNuvroCli } from '../../src/lib/productCli/nuvroCli'
import type { LogTelemetry } from '../../src/lib/telemetry/logTelemetry'
import type { ChatEventEnvelope, CursorChatStartPayload } from '../../src/types'
import { connectedClient } from '../fakes/backend/connectedClient'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { fakeBridge } from './fakeIpc'
import { temporaryFolder } from './temporaryFolder'
import { trustedFolder } from './trustedFolder'

export async function cursorAtWork(settings: NodeJS.ProcessEnv = {}, Agent?: CursorAgentMaker) {
  const [home, project] = [temporaryFolder(), temporaryFolder()]
  const client = await connectedClient({
    googleSessionGuard: () => ({ request: (_url, _route, options, send) => send(options) }),
  })
  const { backend, url } = client
  const tool = fakeNuvro()
  const env = { PATH: process.env.PATH, TARQUEN_CURSOR_BACKEND_URL: url, ...tool.env, ...settings }
  const person = { session: 'ann', token: client.token, minutesLater: 0 }
  const telemetry: Record<string, unknown>[] = []
  const logTelemetry: LogTelemetry = (kind, fields) => void telemetry.push({ kind, ...fields })
  const heard: ChatEventEnvelope[] = []

  const runningWork = createRunningWork()
  const requests = createRequestRegistry({ runningWork })
  const ownership = createWindowChatOwnership()
  const chat = createChat({
    push: (_, event) => heard.push(event),
    ownership,
    logTelemetry,
    ...requests,
  })
  const account = {
    getConfigPayloadAsync: async () => ({ backendUrl: url, authToken: person.token }),
    defaultConfigCwdAsync: async () => home,
  } as CursorNeeds['account']
  const cursor = createCursor({
    home,
    env,
    hostname: 'My Mac (2)',
    logTelemetry,
    localEnvValueAsync: async key => settings[key] ?? '',
    loadCursorSdkAgentConstructor: async () => Agent ?? loadCursorSdkAgentConstructor(env, '20.1.0'),
    account,
    backend: client,
    nuvroCli: createNuvroCli({
      home,
      env,
      settings: { nuvroCliCheckout: '' },
      appFolder: home,
      findNodeBinaryAsync: async () => process.execPath,
      folderTrust: trustedFolder,
    }),
    chat,
    requests,
    activeCursorRuns: createRuns(runningWork).activeCursorRuns,
    meters: createCreditMeters({ ...account, ...client, logTelemetry }),
    receipts: { normalizeTurnReceipt: (_, meta) => ({ ...meta }) as never },
    chatFolder: createChatFolder({ ...account, isAuthorizedChatCwdAsync: async path => path === project }),
    isTrusted: trustedFolder.isTrusted,
    hasQuietGit: trustedFolder.hasQuietGit,
    neighbours: {
      google: {
        googleContextForSender: async () => ({ ok: true }),
        currentGoogleContext: async () => ({ ok: true }),
        googleSessionGuard: { run: (_, work) => work(), contextKey: () => person.session },
        readFreshCursorCalendarCache: async () => ({ events: [], total: 0, loaded: false }),
      },
      businesses: {
        fetchCloudWorkspaces: async () => [
          { businessId: 'acme', workspaceId: 'main', authMode: 'claude_app' },
        ],
      },
    },
    now: () => Date.now() + person.minutesLater * 60_000,
  })
  const { page } = fakeBridge()
  const abort = createAbortChatRequest({ requests, turns: chat, lanes: [cursor.lane] })
  const calls = (route: string) =>
    backend.requests.filter(call => call.route.endsWith(route)).map(({ body }) => body)

  return {
    ...cursor,
    home,
    project,
    backend,
    person,
    tool,
    telemetry,
    calls,
    quit: runningWork.endAll,
    stop: () => abort('r1', 'user'),
    /** Settles when the lane has finished the turn. */
    say: (message: string, start: Partial<CursorChatStartPayload> = {}) =>
      cursor.lane.starts.startCursorChat(
        { requestId: 'r1', threadId: 't1', message, cwd: project, ...start },
        page,
      ),
    events: () =>
      heard.map(event => (event.type === 'data' ? event.data : 'error' in event ? event.error : event.type)),
    /** The meter's reports, at least one. */
    async completions() {
      await vi.waitFor(() => expect(calls('/runs/complete')).not.toEqual([]), 10_000)
      return calls('/runs/complete')
    },
  }
}
