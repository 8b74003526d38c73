/** The loopback line over which an engine's tool server reaches the application. Only who knows its secret is served. */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { refuse } from '../../base/answers'
import { recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { threadOf } from './threadHeader'

const LONGEST_BODY = 256 * 1024

export type ControlCall = (
  name: string,
  args: unknown,
  context: { threadId: string; engineFamily: string },
) => Promise<unknown>

export interface ControlLine {
  url: string
  token: string
  server: Server
}

export async function startControlServer({ call }: { call: ControlCall }): Promise<ControlLine> {
  const token = randomBytes(24).toString('hex')

  async function answer(request: IncomingMessage): Promise<[status: number, body: unknown]> {
    if (!timingSafeEqual(digest(request.headers.authorization ?? ''), digest(`Bearer ${token}`)))
      return [401, refuse('unauthorized')]
    if (request.method !== 'POST' || request.url !== '/call') return [404, refuse('not found')]
    const { name, args, engineFamily } = recordOf(jsonOf(await bodyOf(request)))
    if (typeof name !== 'string') return [400, refuse('bad request')]
    try {
      return [
        200,
        await call(name, args, { threadId: threadOf(request.headers), engineFamily: textOf(engineFamily) }),
      ]
    } catch {
      return [500, refuse('browser error')]
    }
  }

  const server = createServer((request, response) =>
    answer(request)
      .then(([status, body]) => {
        response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
      })
      .catch(() => response.destroy()),
  )
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, token, server }
}

const digest = (text: string) => createHash('sha256').update(text).digest()

async function bodyOf(request: IncomingMessage): Promise<string> {
  let body = ''
  for await (const text of request.setEncoding('utf8')) {
    body += text
    if (body.length > LONGEST_BODY) throw new Error('The call is too large.')
  }
  return body
}
