/**
 * The coding engines as the application puts them together, with a home folder, a project and one window of their own:
 *
 *     const { chat, project } = enginesAtWork(fakeClaude().env)
 *     const turn = chat({ message: 'hello', cwd: project })
 *     await turn.over()
 *     expect(turn.events()).toEqual([…])
 */
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { OneWayName, Payload } from '../../bridge/main'
import { engineRouterFeature } from '../../src/features/chat/router'
import { enginesFeature } from '../../src/features/engines/engines'
import { createRequestRegistry } from '../../src/lib/application/requests/requestRegistry'
import { createRunningWork } from '../../src/lib/application/requests/runningWork'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createAgentPathEnv } from '../../src/lib/base/process/agentPathEnv'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { tiedChildrenEnded } from '../../src/lib/base/process/tiedChild'
import { type Chat, createChat } from '../../src/lib/chat/chat'
import { createWindowChatOwnership } from '../../src/lib/chat/ownership/windowChatOwnership'
import { createAcpEngines } from '../../src/lib/engines/acp/acp'
import type { AcpNeighbours } from '../../src/lib/engines/acp/neighbours'
import { createEngines, type EnginesNeeds } from '../../src/lib/engines/engines'
import type { EngineNeighbours } from '../../src/lib/engines/neighbours'
import type { LogTelemetry } from '../../src/lib/telemetry/logTelemetry'
import type { ChatEventEnvelope } from '../../src/types'
import { fakeBridge } from './fakeIpc'
import { noAcpNeighbours, noEngineNeighbours } from './neighbours'
import { temporaryFolder } from './temporaryFolder'

type StartName = Extract<OneWayName, `start${string}`>

export function enginesAtWork(
  env: NodeJS.ProcessEnv = {},
  {
    neighbours = noEngineNeighbours,
    acpNeighbours,
    isTrusted = true,
  }: { neighbours?: EngineNeighbours; acpNeighbours?: Partial<AcpNeighbours>; isTrusted?: boolean } = {},
) {
  const home = temporaryFolder()
  const project = temporaryFolder()
  const fullEnv = { PATH: process.env.PATH, HOME: home, ...env }
  const telemetry: Record<string, unknown>[] = []
  const logTelemetry: LogTelemetry = (kind, fields) => void telemetry.push({ kind, ...fields })

  const { bridge, page, tarquen } = fakeBridge()
  const ownership = createWindowChatOwnership()
  const runningWork = createRunningWork()
  const requests = createRequestRegistry({ runningWork, startedTurns: (): Chat => chatTurns })
  const chatTurns = createChat({
    push: (page, event) => bridge.push(page, 'onChatEvent', event),
    ownership,
    logTelemetry,
    ...requests,
  })
  const agentPathEnv = createAgentPathEnv({ home, env: fullEnv })
  const needs: EnginesNeeds = {
    home,
    env: fullEnv,
    appFolder: join(home, 'app'),
    settings: { backendUrl: 'http://127.0.0.1:1' },
    logTelemetry,
    ...createFileQueue(),
    agentPathEnv,
    runProcessCapture: createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async () => home }),
    chat: chatTurns,
    requests,
    runningWork,
    account: {
      loadNuvroCreds: () => ({}),
      loadNuvroCredsAsync: async () => ({}),
      defaultConfigCwdAsync: async () => home,
    },
    fileAccess: { isAuthorizedChatCwdAsync: async path => path === project },
    folderTrust: {
      isTrusted: async () => isTrusted,
      askBeforeWork: async () => isTrusted,
      suitsAnyAgent: async () => isTrusted,
      mayFollowEnvFile: async () => isTrusted,
      gitEnv: async () => ({}),
    },
    projectPaths: { safeProjectPathAsync: async path => (path === project ? project : null) },
    neighbours,
  }
  const engines = createEngines(needs)
  const acp = createAcpEngines({
    ...needs,
    ...engines,
    appVersion: '1.2.3',
    userDataFolder: home,
    whoIsIn: async () => '',
    isChatOpen: () => false,
    claudeAccounts: engines.claude.accounts,
    neighbours: { ...noAcpNeighbours, ...acpNeighbours },
  })
  const { addLane } = engineRouterFeature({ bridge, env: fullEnv, chat: chatTurns, ownership, requests })
  enginesFeature({ bridge, engines, ownership, addLane })
  for (const lane of acp.lanes) addLane(lane)
  onTestFinished(() => {
    runningWork.endAll()
    return tiedChildrenEnded()
  })

  const heard: ChatEventEnvelope[] = []
  tarquen.onChatEvent(event => heard.push(event))
  let turns = 0

  /** Starts a turn, as the page does behind the guard of chat starts. */
  function chat<Name extends StartName = 'startLocalChat'>(
    start: Partial<Payload<Name>>,
    name = 'startLocalChat' as Name,
  ) {
    const requestId = `r${++turns}`
    const payload = { requestId, threadId: 't1', message: '', cwd: project, ...start }
    ownership.claim(page.id, requestId, payload.threadId)
    tarquen[name](payload as never)
    const eventsOfTurn = () => heard.filter(event => event.requestId === requestId)
    return {
      requestId,
      /** What the window heard: the events of the stream, then how it closed. */
      events: () =>
        eventsOfTurn().map(event =>
          event.type === 'data' ? event.data : 'error' in event ? { error: event.error } : event.type,
        ),
      /** Settles when the window has heard an event of this kind. */
      heard: (type: string) =>
        vi.waitFor(() => {
          if (!eventsOfTurn().some(event => event.type === 'data' && event.data.type === type))
            throw new Error(`No ${type} among ${JSON.stringify(eventsOfTurn())}.`)
        }, 10_000),
      over: () =>
        vi.waitFor(() => {
          if (!eventsOfTurn().some(({ type }) => type === 'end' || type === 'error'))
            throw new Error(`Still open: ${JSON.stringify(eventsOfTurn())}.`)
        }, 10_000),
      stop: (source?: 'user' | 'superseded' | 'new_chat' | 'system') => tarquen.abortChat(requestId, source),
      /** The turn's end in the log. */
      ends: () => telemetry.filter(line => line.kind === 'turn_end' && line.requestId === requestId),
    }
  }

  return {
    chat,
    needs,
    road: { addLane, bridge, chatTurns, logTelemetry },
    bridge,
    addLane,
    acp,
    engines,
    home,
    page,
    project,
    requests,
    runningWork,
    tarquen,
    telemetry,
    ownership,
  }
}
