/**
 * What the isolated work of a Mac may have started outside of its sandbox. Neither request is a way out: other background
 * work gets an isolation of its own, and Codex runs each command in its own sandbox, which is the stricter one.
 */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { messageOf } from '../../base/errors'
import { createFileQueue } from '../../base/files/fileQueue'
import { oneOf, recordsOf } from '../../base/json/fields'
import { createAgentPathEnv } from '../../base/process/agentPathEnv'
import { readJsonLines } from '../../base/process/readLines'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { spawnTied } from '../../base/process/tiedChild'
import { CODEX_ACCOUNTS, createEngineAccounts } from '../../engines/engineAccounts'
import { findCodexBinary, type ProgramPlaces } from '../lanes/findProgram'
import { proofOnlyEnv } from '../lanes/lane'
import type { BackgroundRequest, CodexRequest, OutsideNews } from './askOutside'
import { CODEX_SANDBOXES, codexArguments } from './codexRun'

interface Asker {
  connection: Socket
  tell(news: OutsideNews): void
}

/** Answers where it listens. It serves until it is closed, and no longer than this process lives. */
export async function openOutside(places: ProgramPlaces): Promise<{ path: string; close(): Promise<void> }> {
  // Nobody else may look into it.
  const folder = await mkdtemp(join(tmpdir(), 'nuvro-outside-'))
  const server = createServer({ allowHalfOpen: true }, connection => {
    const tell = (news: OutsideNews) => void connection.write(`${JSON.stringify(news)}\n`)
    async function answer(request: BackgroundRequest | CodexRequest): Promise<void> {
      try {
        if ('words' in request) tell({ pid: await startBackground(request, places) })
        else await runCodex(request, { connection, tell }, places)
      } catch (error) {
        tell({ error: messageOf(error) })
      }
      connection.end()
    }
    connection.on('error', () => {})
    readJsonLines(connection, request => void answer(request as BackgroundRequest | CodexRequest))
  })
  const path = join(folder, 'socket')
  await once(server.listen(path), 'listening')
  return {
    path,
    async close() {
      server.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

async function startBackground(
  { words, cwd }: BackgroundRequest,
  { env, appPath }: ProgramPlaces,
): Promise<number> {
  const isolated = [scriptPathIn(appPath, 'run-background-cli'), ...words]
  const child = spawn(process.execPath, isolated, { cwd, env, detached: true, stdio: 'ignore' })
  await once(child, 'spawn')
  child.unref()
  return child.pid!
}

async function runCodex(
  { run, prompt, codexHome }: CodexRequest,
  { connection, tell }: Asker,
  places: ProgramPlaces,
): Promise<void> {
  if (!oneOf(CODEX_SANDBOXES, run.sandbox))
    throw new Error('Outside of the isolation, Codex needs its sandbox.')
  const codexBin = await findCodexBinary(places)
  const spawnOptions = { cwd: run.cwd, env: proofOnlyEnv(await accountEnv(codexHome, places)) }
  const limits = await limitsOf(codexBin, spawnOptions)
  const { child, end } = spawnTied(codexBin, codexArguments(run, ...limits), spawnOptions)
  connection.on('end', end).on('close', end)
  child.stdout?.setEncoding('utf8').on('data', (out: string) => tell({ out }))
  child.stderr?.setEncoding('utf8').on('data', (err: string) => tell({ err }))
  child.stdin?.on('error', () => {}).end(prompt)
  const [status] = await once(child, 'close')
  await end()
  tell({ status })
}

/** Only a sign-in that the person has set up: another folder's settings could name programs to run. */
async function accountEnv(codexHome: string | undefined, places: ProgramPlaces): Promise<NodeJS.ProcessEnv> {
  const agentPathEnv = createAgentPathEnv(places)
  const accounts = createEngineAccounts(CODEX_ACCOUNTS, { ...places, ...createFileQueue(), agentPathEnv })
  const { profiles } = await accounts.load()
  return accounts.accountEnv(profiles.find(profile => profile.codexHome === codexHome))
}

/** Never out of its sandbox, and without what a person has Codex start besides, which might reach their screen. */
async function limitsOf(
  codexBin: string,
  spawnOptions: { cwd: string; env: NodeJS.ProcessEnv },
): Promise<string[]> {
  const list = await promisify(execFile)(codexBin, ['mcp', 'list', '--json'], {
    ...spawnOptions,
    timeout: 20_000,
  })
  const servers = recordsOf(JSON.parse(list.stdout)).map(({ name }) => `mcp_servers.${name}.enabled=false`)
  const settings = ['approval_policy="never"', 'notify=[]', 'features.hooks=false', 'features.plugins=false']
  return [...settings, ...servers].flatMap(setting => ['-c', setting])
}
