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
import { recordsOf } from '../../base/json/fields'
import { readJsonLines } from '../../base/process/readLines'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { spawnTied } from '../../base/process/tiedChild'
import { findCodexBinary, type ProgramPlaces } from '../lanes/findProgram'
import { proofOnlyEnv } from '../lanes/lane'
import type { OutsideRequest } from './askOutside'
import { codexArguments } from './codexRun'

/** Serves as long as this process lives, or until it is closed. */
export async function openOutside(places: ProgramPlaces): Promise<{ path: string; close(): Promise<void> }> {
  // Nobody else may look into it.
  const folder = await mkdtemp(join(tmpdir(), 'nuvro-outside-'))
  const server = createServer({ allowHalfOpen: true }, connection => {
    const tell = (news: object) => void connection.write(`${JSON.stringify(news)}\n`)
    connection.on('error', () => {})
    readJsonLines(connection, request =>
      answer(request as OutsideRequest, { connection, tell, places })
        .catch(error => tell({ error: messageOf(error) }))
        .finally(() => connection.end()),
    )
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

interface Asker {
  connection: Socket
  tell: (news: object) => void
  places: ProgramPlaces
}

async function answer(request: OutsideRequest, { connection, tell, places }: Asker): Promise<void> {
  const { env, appPath } = places
  if ('start' in request) {
    const words = [scriptPathIn(appPath, 'run-background-cli'), ...request.start]
    const child = spawn(process.execPath, words, { cwd: request.cwd, env, detached: true, stdio: 'ignore' })
    await once(child, 'spawn')
    child.unref()
    return tell({ pid: child.pid })
  }

  const { run, prompt, codexHome } = request
  const codexEnv = proofOnlyEnv(codexHome ? { ...env, CODEX_HOME: codexHome } : env)
  const codexBin = await findCodexBinary(places)
  const place = { cwd: run.cwd, env: codexEnv }
  const { child, end } = spawnTied(
    codexBin,
    codexArguments(run, ...(await withoutOwnPrograms(codexBin, place))),
    place,
  )
  connection.on('end', end).on('close', end)
  child.stdout?.setEncoding('utf8').on('data', (out: string) => tell({ out }))
  child.stderr?.setEncoding('utf8').on('data', (err: string) => tell({ err }))
  child.stdin?.on('error', () => {}).end(prompt)
  const [status, signal] = await once(child, 'close')
  await end()
  tell({ status, signal })
}

/** What a person has Codex start beside its commands runs in no sandbox, and might reach their screen. */
async function withoutOwnPrograms(
  codexBin: string,
  place: { cwd: string; env: NodeJS.ProcessEnv },
): Promise<string[]> {
  const list = await promisify(execFile)(codexBin, ['mcp', 'list', '--json'], { ...place, timeout: 20_000 })
  const servers = recordsOf(JSON.parse(list.stdout)).map(({ name }) => `mcp_servers.${name}.enabled=false`)
  return ['notify=[]', 'features.hooks=false', 'features.plugins=false', ...servers].flatMap(setting => [
    '-c',
    setting,
  ])
}
