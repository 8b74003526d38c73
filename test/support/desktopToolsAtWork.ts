/** The relayed tools as the application puts them together, in a project folder, with a backend that takes their results. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { readSettings } from '../../src/lib/application/settings'
import type { Fields } from '../../src/lib/base/json/fields'
import { detectMachine } from '../../src/lib/base/machine'
import type { RemoteToolCall } from '../../src/lib/cloudEngine/neighbours'
import { createDesktopTools, type DesktopToolsNeeds } from '../../src/lib/cloudEngine/tools/desktopTools'
import { createCheckpoints } from '../../src/lib/engines/qv/checkpoints'
import { createNuvroCli } from '../../src/lib/productCli/nuvroCli'
import { connectedClient } from '../fakes/backend/connectedClient'
import type { Answer } from '../fakes/backend/routing'
import { documentStore } from './documentStore'
import { temporaryFolder } from './temporaryFolder'
import { trustedFolder } from './trustedFolder'

const RESULT_ROUTE = 'POST /api/nuvro2/turn/tool-result'

export async function desktopToolsAtWork(
  files: Record<string, string | Buffer> = {},
  needs: Partial<DesktopToolsNeeds> = {},
) {
  const { apiJson, backend, url, token } = await connectedClient()
  const home = temporaryFolder()
  // Below a folder with an ignored name, which must not hide the project.
  const workDir = join(home, 'build/project')
  mkdirSync(workDir, { recursive: true })
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(join(workDir, file)), { recursive: true })
    writeFileSync(join(workDir, file), content)
  }

  const env = { PATH: process.env.PATH, HOME: home, ...needs.env }
  const telemetry: Fields[] = []
  const landed: string[] = []
  const store = documentStore()
  const checkpoints = createCheckpoints(join(home, '.nuvro'), store)
  const findNodeBinaryAsync = async () => process.execPath
  const tools = createDesktopTools({
    home,
    machine: detectMachine({}),
    agentPathEnv: () => env,
    gitEnv: trustedFolder.gitEnv,
    apiJson,
    logTelemetry: (kind, fields) => void telemetry.push({ kind, ...fields }),
    nuvroCli: createNuvroCli({
      ...{ home, env, settings: readSettings({}), appFolder: home },
      ...{ findNodeBinaryAsync, folderTrust: trustedFolder },
    }),
    checkpoints,
    changeMarkdown: store.changeMarkdown,
    postNuvro2BackgroundResult: async ({ text }) => landed.push(text) > 0,
    runNuvro2DispatchScout: () => Promise.reject(new Error('No scout here.')),
    runAgentAppHands: async () => ({ ok: false }),
    neighbours: {
      computerUse: { execute: async () => ({ ok: true, screenshot: { data: 'AAAA' } }) },
      browser: { agentBrowserShellEnv: async () => null },
    },
    ...needs,
    env,
  })
  onTestFinished(tools.endCommands)

  const [events, failures, diffs]: [Fields[], unknown[], unknown[]] = [[], [], []]
  const checkpoint = checkpoints.createTurnCheckpoint({ sessionId: 't1', turnId: 'r1' })
  let calls = 0

  /** The result as the backend gets it. */
  async function relay(
    name: string,
    args: Fields,
    turn: Partial<RemoteToolCall> = {},
    answers: Answer[] = [{ ok: true }],
  ) {
    const call_id = `call-${++calls}`
    backend.next(RESULT_ROUTE, ...answers)
    await tools.handleNuvro2RemoteToolCall({
      event: { type: 'tool_call_request', call_id, name, args },
      workDir,
      extraReadPaths: [],
      checkpoint,
      diffs,
      planMode: false,
      backendUrl: url,
      token,
      requestId: 'r1',
      threadKey: 't1',
      model: 'nuvro:pro',
      userMessage: '',
      googleContext: Promise.resolve({ ok: true }),
      stopped: new AbortController().signal,
      onDeliveryFailure: error => failures.push(error),
      onToolEvent: event => events.push(event),
      ...turn,
    })
    return backend.requests.find(({ body }) => body.call_id === call_id)?.body.result as Fields
  }

  return {
    ...{ checkpoints, diffs, events, failures, home, landed, relay, store, telemetry, tools, workDir },
    fileOp: (args: Fields, turn?: Partial<RemoteToolCall>) => relay('local_file_op', args, turn),
    read: (file: string) => readFileSync(join(workDir, file), 'utf8'),
  }
}
