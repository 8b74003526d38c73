/** Requests to whatever listens on the board's port, before we know what it is. */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { codeOf } from '../../../base/errors'
import { type Fields, recordOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'

const PING = { path: '/api/ping', timeoutMs: 1200, maxBytes: 1024 }
const ITEMS = { path: '/api/items', timeoutMs: 8000, maxBytes: Infinity }

export interface PingAnswer {
  pid: number
  version: string
}

/** Undefined if nothing listens. The server prepares the named page. */
export async function ping(port: number, page = '', retry = true): Promise<PingAnswer | undefined> {
  try {
    const { app, pid, version } = await ask(port, page, PING)
    const isPid = typeof pid === 'number' && Number.isInteger(pid) && pid > 1
    if (app === 'whiteboard' && isPid && typeof version === 'string') return { pid, version }
  } catch (error) {
    if (codeOf(error) === 'ECONNREFUSED') return undefined
    // A server that is shutting down resets its connections.
    if (retry && codeOf(error) === 'ECONNRESET') return ping(port, page, false)
  }
  throw new Error('Another service is using the Whiteboard port. Close it and try again.')
}

/** Another installation may have the same port and version, but other boards. */
export async function checkLibrary(port: number, library: string): Promise<void> {
  const { folder } = await ask(port, '', ITEMS).catch(cause => {
    throw new Error('Whiteboard could not read its library.', { cause })
  })
  if (folder !== '~/Whiteboard' && folder !== library)
    throw new Error('The running Whiteboard uses a different library. Close it and reopen this project.')
}

async function ask(port: number, page: string, { path, timeoutMs, maxBytes }: typeof PING): Promise<Fields> {
  const request = get({
    host: '127.0.0.1',
    port,
    path,
    headers: { Connection: 'close', 'X-Whiteboard-Sheet': page },
    agent: false,
    signal: AbortSignal.timeout(timeoutMs),
    // Reading the body throws a later failure.
  }).on('error', () => {})
  try {
    const [answer] = (await once(request, 'response')) as [IncomingMessage]
    if (Math.floor(answer.statusCode! / 100) !== 2) throw new Error(`${path} answered ${answer.statusCode}.`)
    const chunks: Buffer[] = []
    let size = 0
    for await (const chunk of answer) {
      size += chunk.length
      if (size > maxBytes) throw new Error(`${path} answered too much.`)
      chunks.push(chunk)
    }
    return recordOf(jsonOf(Buffer.concat(chunks).toString()))
  } finally {
    request.destroy()
  }
}
