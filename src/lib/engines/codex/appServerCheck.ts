/** Proves that a Codex app server starts and opens a thread. No turn is asked for, so no model is either. */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { CodexAccountProfile } from '../../../types'
import { createJsonRpc } from '../../base/process/jsonRpc'
import { readJsonLines } from '../../base/process/readLines'
import { spawnTied, type Tied } from '../../base/process/tiedChild'
import { errorDetailOf } from '../localEngineError'
import { threadIdOf } from './codexThread'
import { initializeParams, NEW_THREAD } from './protocol'

const TIMEOUT_MS = 12_000

export interface AppServerCheckNeeds {
  accountEnv: (profile: CodexAccountProfile) => NodeJS.ProcessEnv
  /** A folder that is no project's. */
  defaultConfigCwdAsync: () => Promise<string>
}

export interface AppServerHealth {
  ok: boolean
  /** How the server calls itself, or what is wrong with it. */
  detail: string
  threadId?: string
}

export function createAppServerCheck({ accountEnv, defaultConfigCwdAsync }: AppServerCheckNeeds) {
  /** Never fails. */
  return async function runCodexAppServerHealthCheck(
    codexBin: string,
    profile: CodexAccountProfile,
  ): Promise<AppServerHealth> {
    let server: Tied<ChildProcess> | undefined
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_, reject) => {
      const giveUp = () => reject(new Error('codex app-server readiness timed out'))
      timer = setTimeout(giveUp, TIMEOUT_MS).unref()
    })
    try {
      const options = { cwd: await defaultConfigCwdAsync(), env: accountEnv(profile) }
      server = spawnTied(codexBin, ['app-server', '--listen', 'stdio://'], options)
      return await Promise.race([openThread(server.child), failureOf(server.child), late])
    } catch (error) {
      return { ok: false, detail: errorDetailOf(error) || 'codex app-server failed' }
    } finally {
      clearTimeout(timer)
      void server?.end()
    }
  }
}

async function openThread({ stdin, stdout }: ChildProcess): Promise<AppServerHealth> {
  // If a write fails, the server's end tells more.
  stdin!.on('error', () => {})
  const rpc = createJsonRpc(async message => stdin!.write(`${JSON.stringify(message)}\n`), { label: 'codex' })
  readJsonLines(stdout!, rpc.take)
  const { userAgent = 'initialized' } = await rpc.request<{ userAgent?: string }>(
    'initialize',
    initializeParams('nuvro-desktop-readiness'),
  )
  const threadId = threadIdOf(await rpc.request('thread/start', { cwd: '', ...NEW_THREAD }))
  if (!threadId) throw new Error('codex thread/start returned no thread id')
  return { ok: true, detail: userAgent, threadId }
}

/** Fails when the server ends by itself, with what it printed. */
async function failureOf(server: ChildProcess): Promise<never> {
  const printed = { stdout: '', stderr: '' }
  for (const name of ['stdout', 'stderr'] as const) {
    server[name]!.setEncoding('utf8').on('data', (text: string) => {
      printed[name] += text
    })
  }
  const [exitCode] = await once(server, 'close')
  const said = printed.stderr.trim() || printed.stdout.trim()
  throw new Error(said || `codex app-server exited ${exitCode}`)
}
