/**
 * A backend on this machine for tests and for trying things out: a real HTTP server with sign-in, renewal, event
 * streams and the failures of the real one. By hand: `node test/fakes/backend/start.mjs`.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { jsonOf } from '../../../src/lib/base/json/json'
import { json, refuse } from './answers'
import { createFakeComputers, type FakeComputers } from './cloudComputers'
import { type Answer, type Call, openRoutes, type Routes, routes } from './routing'
import { readToken } from './tokens'

export interface FakeBackend {
  /** For TARQUEN_BACKEND_URL and TARQUEN_APP_URL. */
  url: string
  /** Every request so far, the oldest first. */
  requests: Call[]
  /** The next request to this route (`GET /api/profile/me`) gets this answer instead of its usual one. */
  next: (route: string, ...answers: Answer[]) => void
  computers: FakeComputers
  close: () => Promise<void>
}

export async function startFakeBackend({
  port = 0,
  computers = createFakeComputers(),
  onRequest = (_: Call) => {},
} = {}): Promise<FakeBackend> {
  const requests: Call[] = []
  const planned = new Map<string, Answer[]>()

  const server = createServer(async (incoming, response) => {
    const call = await readCall(incoming)
    requests.push(call)
    onRequest(call)
    const answer = planned.get(call.route)?.shift()
    try {
      reply(response, answer === undefined ? usualAnswer(call, computers) : answer)
    } catch (error) {
      // Like the real one, it survives senseless requests.
      reply(response, refuse(500, String(error)))
    }
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    computers,
    next(route, ...answers) {
      planned.set(route, [...(planned.get(route) ?? []), ...answers])
    },
    close: () =>
      new Promise(closed => {
        server.close(() => closed())
        server.closeAllConnections()
        computers.close()
      }),
  }
}

function usualAnswer(call: Call, computers: FakeComputers): Answer {
  const signedIn = readToken(call.token, 'access')
  const person = signedIn?.person ?? { id: '', email: '', name: '' }
  const open = find(openRoutes, call.route)
  if (open) return open.handler({ ...call, params: open.params, person, computers })
  if (!signedIn) return refuse(401, 'Authentication required')
  if (signedIn.expired) return refuse(401, 'Token expired')
  const known = find(routes, call.route)
  return known
    ? known.handler({ ...call, params: known.params, person, computers })
    : refuse(404, 'Not found')
}

/** A route that is written out wins over one with `:name`, whichever area's file comes first. */
function find(table: Routes, route: string) {
  if (table[route]) return { handler: table[route], params: {} }
  for (const [pattern, handler] of Object.entries(table)) {
    const match = new RegExp(`^${pattern.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`).exec(route)
    if (match) return { handler, params: { ...match.groups } }
  }
}

const reply = (response: ServerResponse, answer: Answer) =>
  typeof answer === 'function' ? answer(response) : json(answer)(response)

async function readCall(incoming: IncomingMessage): Promise<Call> {
  const url = new URL(incoming.url ?? '/', 'http://localhost')
  const body = await text(incoming)
  return {
    route: `${incoming.method} ${url.pathname}`,
    query: url.searchParams,
    headers: incoming.headers,
    token: incoming.headers.authorization?.replace(/^Bearer /, ''),
    body: (jsonOf(body) ?? (await formOf(body, incoming.headers['content-type']))) as Call['body'],
  }
}

/** The fields of a form; none for any other body. */
const formOf = (body: string, type = '') =>
  type.startsWith('multipart/')
    ? new Response(body, { headers: { 'Content-Type': type } })
        .formData()
        .then(Object.fromEntries, () => ({}))
    : {}
