/** Asks a Codex app server of its own which models the signed-in account has. Time, output, rows and pages are bounded. */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { type Fields, listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { createJsonRpc, type JsonRpc, writeJsonLine } from '../../base/process/jsonRpc'
import { readJsonLines } from '../../base/process/readLines'
import { spawnTied, type Tied } from '../../base/process/tiedChild'
import { type CodexModelList, parseCodexModelsCacheDetailed } from './codexModelLists'
import { normalizeModelId } from './modelIds'

export const CLI_MODELS_TIMEOUT_MS = 6000

const LONGEST_LINE = 1_048_576
const MOST_ROWS = 1000
const MOST_FURTHER_PAGES = 10
const LONGEST_LABEL = 100

export interface CodexModelQuery {
  binary: string
  env: NodeJS.ProcessEnv
  cwd: string
  timeoutMs?: number
}

/** Null when Codex can't tell. */
export async function queryCodexModels({
  binary,
  env,
  cwd,
  timeoutMs = CLI_MODELS_TIMEOUT_MS,
}: CodexModelQuery): Promise<CodexModelList | null> {
  let server: Tied<ChildProcess> | undefined
  try {
    server = spawnTied(binary, ['app-server', '--listen', 'stdio://'], {
      cwd,
      env,
      stdio: ['pipe', 'pipe', 'ignore'],
      graceMs: 0,
    })
    const over = once(server.child, 'close', { signal: AbortSignal.timeout(timeoutMs) }).then(() => null)
    return await Promise.race([over, askForRows(connect(server.child, timeoutMs)).then(listOfRows)])
  } catch {
    return null
  } finally {
    void server?.end()
  }
}

function connect({ stdin, stdout }: ChildProcess, timeoutMs: number): JsonRpc {
  const send = ({ jsonrpc: _, ...message }: { jsonrpc?: string }) => writeJsonLine(stdin!, message)
  const rpc = createJsonRpc(send, { label: 'codex', timeoutMs })
  stdin!.on('error', rpc.fail)
  readJsonLines(stdout!, rpc.take)
  let unfinished = 0
  stdout!.on('data', (text: string) => {
    const lineEnd = text.lastIndexOf('\n')
    unfinished = lineEnd < 0 ? unfinished + text.length : text.length - lineEnd
    if (unfinished > LONGEST_LINE) rpc.fail(new Error('Codex prints a line without an end.'))
  })
  return rpc
}

async function askForRows(rpc: JsonRpc): Promise<Fields[]> {
  const clientInfo = { name: 'nuvro-model-discovery', version: '1.0.0' }
  await rpc.request('initialize', { clientInfo, capabilities: {} })
  await rpc.write({ method: 'initialized', params: {} })

  const rows: Fields[] = []
  const cursors: string[] = []
  for (;;) {
    const page = { limit: 100, includeHidden: false, cursor: cursors.at(-1) }
    const { data, nextCursor } = await rpc.request<Fields>('model/list', page)
    if (!Array.isArray(data) || rows.push(...data.map(recordOf)) > MOST_ROWS)
      throw new Error('No list of models.')
    if (!nextCursor) return rows
    const leadsOn = typeof nextCursor === 'string' && !cursors.includes(nextCursor)
    if (!leadsOn || cursors.push(nextCursor) > MOST_FURTHER_PAGES) throw new Error('The list has no end.')
  }
}

/** The rows go the way of Codex's cache file, so that both admit the same models. */
function listOfRows(rows: Fields[]): CodexModelList {
  const entries = rows.map(row => ({
    ...row,
    slug: normalizeModelId(row.model || row.id),
    supported_reasoning_levels: listOf(row.supportedReasoningEfforts).map(
      level => recordOf(level).reasoningEffort,
    ),
  })) as Fields[]
  const models = parseCodexModelsCacheDetailed({ models: entries }).map(model => {
    const name = trimmedTextOf(entries.find(({ slug }) => slug === model.id)?.displayName)
    return { ...model, label: name.slice(0, LONGEST_LABEL) || model.label }
  })
  const defaults = entries.filter(({ isDefault }) => isDefault === true)
  const kept = defaults.flatMap(({ slug }) => models.find(({ id }) => id === slug) ?? [])
  return { models, default: kept[0]?.id ?? null }
}
