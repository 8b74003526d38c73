/**
 * The loopback line over which the scripts that engines start reach the application. Only a caller's own secret
 * identifies it: no header or argument can pretend to be another chat.
 */
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { refuse } from '../../base/answers'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'

const LONGEST_BODY = 256 * 1024

/** `hungUp` aborts when nobody waits for the answer any more. */
export type ControlCall<Caller> = (
  name: string,
  args: unknown,
  caller: Caller,
  hungUp: AbortSignal,
) => Promise<unknown>

export interface ControlLineNeeds<Caller> {
  /** Holds the secrets. Used only by this line, and deleted with it. */
  folder: string
  call: ControlCall<Caller>
}

/** What a script needs to call, except the secret itself: lists of processes and engines' logs show these values. */
export interface ControlLineEntry {
  url: string
  tokenFile: string
}

/** Nothing listens until the first caller is connected. */
export function createControlLine<Caller>({ folder, call }: ControlLineNeeds<Caller>) {
  let line: Promise<Server> | undefined
  const secrets = new Map<string, string>()
  const callers = new Map<string, Caller>()

  async function listen(): Promise<Server> {
    // A crash may have left old secrets behind.
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const server = createServer((request, response) => {
      const hangUp = new AbortController()
      response.on('close', () => hangUp.abort())
      answer(request, hangUp.signal)
        .then(([status, body]) => {
          response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
        })
        .catch(() => response.destroy())
    })
    await once(server.listen(0, '127.0.0.1'), 'listening')
    return server
  }

  async function answer(request: IncomingMessage, hungUp: AbortSignal): Promise<[number, unknown]> {
    const [, secret = ''] = /^Bearer (.+)$/.exec(request.headers.authorization ?? '') ?? []
    const caller = callers.get(digest(secret))
    if (!caller) return [401, refuse('unauthorized')]
    if (request.method !== 'POST' || request.url !== '/call') return [404, refuse('not found')]
    const body = await bodyOf(request)
    if (body === null) return [413, refuse('The call is too large.')]
    const { name, args } = recordOf(jsonOf(body))
    if (typeof name !== 'string') return [400, refuse('bad request')]
    try {
      return [200, await call(name, args, caller, hungUp)]
    } catch {
      return [500, refuse('browser error')]
    }
  }

  return {
    /** Equal callers share a secret. Fails if the line can't be opened or the secret can't be written. */
    async connect(caller: Caller): Promise<ControlLineEntry> {
      line ??= listen().catch(error => {
        line = undefined
        throw error
      })
      const { port } = (await line).address() as AddressInfo
      const key = JSON.stringify(caller)
      const secret = secrets.get(key) ?? randomBytes(24).toString('hex')
      secrets.set(key, secret)
      callers.set(digest(secret), caller)
      const tokenFile = join(folder, `${digest(key)}.token`)
      await writeFileAtomic(tokenFile, secret, { mode: 0o600, replaceLink: true })
      return { url: `http://127.0.0.1:${port}`, tokenFile }
    },

    async stop(): Promise<void> {
      const server = await line
      line = undefined
      secrets.clear()
      callers.clear()
      server?.close().closeAllConnections()
      // Synchronous, as a quit waits for no promise.
      if (server) rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** Secrets are looked up by their digest, so the time of a refusal doesn't help to guess them. */
const digest = (text: string) => createHash('sha256').update(text).digest('hex')

/** Null if it is too long. Even then it is read to its end, or the caller would never see the answer. */
async function bodyOf(request: IncomingMessage): Promise<string | null> {
  let body: string | null = ''
  for await (const text of request.setEncoding('utf8'))
    if (body !== null) body = body.length + text.length > LONGEST_BODY ? null : body + text
  return body
}
