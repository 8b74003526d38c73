/** One prompt in one session of Devin over the Agent Client Protocol. However it ends, the agent is stopped. */
import { within } from '../../base/async/within'
import { messageOf } from '../../base/errors'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import type { RpcMessage } from '../../base/process/jsonRpc'
import { tiedChildrenEnded } from '../../base/process/tiedChild'
import { type AcpClient, createAcpStdioClient } from '../../engines/acp/acpClient'
import { ACP_CLIENT_STANDARD } from '../../engines/acp/clientStandard'
import { createEnginePrograms } from '../../engines/engineProgram'
import { devinActivityFromUpdate } from './devinActivity'
import { type AgentResult, type LaneContext, LONGEST_OUTPUT, proofOnlyEnv } from './lane'
import { STOPPED_BEFORE_START } from './workerProcess'

const SETUP_TIMEOUT_MS = 15_000
const HARD_KILL_MS = 1500
const CLOSE_WAIT_MS = 2000
const METHOD_NOT_FOUND = -32601

export interface DevinAcpRun {
  command: string
  cwd: string
  prompt: string
  model: string
  permissionMode: string
  maxWallSeconds: number
  setupTimeoutMs?: number
}

export const devinOptions = (
  { isTrusted }: Pick<LaneContext, 'isTrusted'>,
  { model, permissionMode }: Pick<DevinAcpRun, 'model' | 'permissionMode'>,
) => [
  ...['--model', model, '--permission-mode', permissionMode],
  ...['--respect-workspace-trust', String(!isTrusted)],
]

export async function runDevinAcp(context: LaneContext, run: DevinAcpRun): Promise<AgentResult> {
  const { command, cwd, model, permissionMode, maxWallSeconds } = run
  const { worker } = context
  const start = new Date()
  const transcript = createTranscript(context, cwd)
  let client: AcpClient | undefined
  let isLate = false

  const resultWith = (ok: boolean, output: string): AgentResult => ({
    ...{ engine: 'devin', command: `${command} --model ${model} acp`, cwd, model },
    ...{ permission_mode: permissionMode, transport: 'acp', proof_only_env: true },
    ...{ ok, status: ok ? 0 : 1, signal: null, timed_out: false, output },
    ...{ startedAt: start.toISOString(), finishedAt: new Date().toISOString() },
  })
  const release = worker.hold(() => client?.kill())
  const wall = setTimeout(() => {
    isLate = true
    client?.kill()
  }, maxWallSeconds * 1000).unref()

  try {
    if (worker.isStopped()) throw new Error(STOPPED_BEFORE_START)
    client = createAcpStdioClient(createEnginePrograms({ graceMs: HARD_KILL_MS }), {
      label: 'member-devin',
      command,
      args: [...devinOptions(context, run), 'acp'],
      cwd,
      env: proofOnlyEnv(context.env),
      timeoutMs: run.setupTimeoutMs ?? SETUP_TIMEOUT_MS,
      onNotification: transcript.take,
      // An agent that has gone needs no answer.
      onRequest: (request, rpc) => void rpc.write(answerTo(request, permissionMode)).catch(() => {}),
    })
    await converse(client, run, start.getTime() + maxWallSeconds * 1000)
    return resultWith(true, transcript.lastWords() || transcript.all())
  } catch (thrown) {
    const error = messageOf(thrown)
    return {
      ...resultWith(false, transcript.all()),
      error,
      timed_out: isLate || error.includes('timed out'),
      ...(worker.isStopped() && !isLate && { stopped_early: true }),
      ...(!client?.pid && { start_failed: true }),
    }
  } finally {
    clearTimeout(wall)
    client?.kill()
    const gone = Promise.all([client?.ended, tiedChildrenEnded()])
    await within(CLOSE_WAIT_MS, gone)
    release()
  }
}

async function converse({ request }: AcpClient, { cwd, prompt }: DevinAcpRun, deadline: number) {
  const { protocolVersion, initialize } = ACP_CLIENT_STANDARD
  const clientInfo = { name: 'nuvro-member', version: '1' }
  await request('initialize', { protocolVersion, ...initialize, clientInfo })
  const { sessionId } = await request<Fields>('session/new', { cwd, mcpServers: [] })
  if (!sessionId) throw new Error('Devin did not return an ACP session id')
  const turn = { sessionId, prompt: [{ type: 'text', text: prompt }] }
  const { stopReason } = await request<Fields>('session/prompt', turn, Math.max(1, deadline - Date.now()))
  if (stopReason !== 'end_turn') throw new Error(`Devin stopped before finishing: ${stopReason || 'unknown'}`)
}

function createTranscript({ onProgress }: LaneContext, cwd: string) {
  let all = ''
  let sinceLastTool = ''
  return {
    take({ method, params }: RpcMessage): void {
      const activity = method === 'session/update' && devinActivityFromUpdate(recordOf(params).update, cwd)
      if (!activity) return
      const { append } = activity
      all = (all + (append ?? '\n\n')).slice(-LONGEST_OUTPUT)
      sinceLastTool = append ? (sinceLastTool + append).slice(-LONGEST_OUTPUT) : ''
      onProgress(activity)
    },
    all: () => all,
    lastWords: () => sinceLastTool.trim(),
  }
}

/** Nobody is there to ask, so only the mode that allows everything allows anything, and for as short as it can. */
function answerTo({ id, method, params }: RpcMessage, permissionMode: string): RpcMessage {
  if (method !== 'session/request_permission')
    return { id, error: { code: METHOD_NOT_FOUND, message: `Unsupported client operation: ${method}` } }
  const options = permissionMode === 'dangerous' ? listOf(recordOf(params).options).map(recordOf) : []
  const offered = (kind: string) => options.find(option => option.kind === kind)
  const chosen = offered('allow_once') ?? offered('allow_always')
  const outcome = chosen ? { outcome: 'selected', optionId: chosen.optionId } : { outcome: 'cancelled' }
  return { id, result: { outcome } }
}
