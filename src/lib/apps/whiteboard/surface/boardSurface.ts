/**
 * A project's access to the board server, on its own loopback port. It serves the canvas and limits every request to
 * the project's page. Only the person's canvas chooses that page; only an agent's client adds frames.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { recordOf } from '../../../base/json/fields'
import { normalizePage } from '../pageNames'
import { addPindrellFrame } from './addFrame'
import { BoardRefusal } from './boardRefusal'
import { forward } from './forward'

const PAGE_ROUTE = '/nuvro/project-page'
const FRAME_ROUTE = '/nuvro/frame'
const BOARD_ROUTE = /^\/api\/[a-z]+$/
const LARGEST = { action: 2_000_000, frame: 262_144, pageChoice: 512 }
const AGENT_MARKS = ['agent', 'person-told']
const PAGE_CHANGED = 'The project board changed. Reopen it before continuing.'
const FAILED = 'Whiteboard could not complete that request. Reopen it from Apps and try again.'

export interface BoardSurfaceNeeds {
  upstreamPort: number
  canvas: Buffer
  boardDir: string
  getPage(): Promise<string>
  setPage(page: string): Promise<unknown>
  checkService(writing: boolean): Promise<unknown>
}

export type BoardSurface = Awaited<ReturnType<typeof createBoardSurface>>

export async function createBoardSurface(needs: BoardSurfaceNeeds) {
  const { upstreamPort, canvas, boardDir, getPage, setPage, checkService } = needs
  /** Agents send this id, so that a command from an earlier run can't reach another surface on its old port. */
  const id = randomUUID()
  const inTurn = createKeyedQueue()
  const server = createServer((request, response) =>
    answer(request, response).catch(error => {
      if (response.headersSent) return void response.destroy()
      const { statusCode, message } = error instanceof BoardRefusal ? error : new BoardRefusal(503, FAILED)
      sendJson(response, { error: message }, statusCode)
    }),
  )
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`

  return {
    id,
    port,
    url: (page: string) => `${origin}/?${new URLSearchParams({ page, projectBoard: '1' })}`,
    close(): void {
      server.close()
      server.closeAllConnections()
    },
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, headers } = request
    response.setHeader('Cache-Control', 'no-store')
    if (headers.host !== host) throw new BoardRefusal(403, 'Invalid board host.')
    response.setHeader('X-Content-Type-Options', 'nosniff')
    response.setHeader('Referrer-Policy', 'no-referrer')
    response.setHeader('X-Frame-Options', 'DENY')

    const { pathname, search, searchParams } = new URL(request.url ?? '/', origin)
    if (method === 'GET' && pathname === '/') {
      // Sends a sign-in that returns to the bare origin back to the board.
      if (searchParams.get('projectBoard') !== '1')
        response.writeHead(302, { Location: '/?projectBoard=1' }).end()
      else response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(canvas)
      return
    }
    checkRequest(request, pathname, origin)

    const page = await getPage()
    const actor = AGENT_MARKS.find(mark => mark === headers['x-whiteboard-by'])
    if (actor && headers['x-nuvro-board-client'] !== id)
      throw new BoardRefusal(409, 'This board session ended. Open the project board again.')
    if (pathname === PAGE_ROUTE && method === 'GET') return sendJson(response, { page })
    if ((headers['x-whiteboard-sheet'] ?? '') !== page) throw new BoardRefusal(409, PAGE_CHANGED)

    if (pathname === PAGE_ROUTE) return sendJson(response, await choosePage(request, page, actor))
    if (pathname === FRAME_ROUTE) return sendJson(response, await addFrame(request, page, actor))
    await checkService(method === 'POST')
    await forward(request, response, { port: upstreamPort, path: pathname + search, page, actor })
  }

  async function choosePage(request: IncomingMessage, shownPage: string, actor?: string) {
    if (actor) throw new BoardRefusal(403, 'Choose the project page in Whiteboard.')
    if (lengthOf(request) > LARGEST.pageChoice) throw new BoardRefusal(400, 'Choose a shorter page name.')
    const page = await json(request)
      .then(body => normalizePage(recordOf(body).page))
      .catch(refusing('Choose a valid Whiteboard page name.'))
    // If two choices are made on the same page, the second fails.
    return inTurn(id, async () => {
      if ((await getPage()) !== shownPage) throw new BoardRefusal(409, PAGE_CHANGED)
      await setPage(page)
      return { page }
    })
  }

  async function addFrame(request: IncomingMessage, page: string, actor?: string) {
    if (request.method !== 'POST' || !actor)
      throw new BoardRefusal(403, 'Use the project Whiteboard client to add a frame.')
    if (lengthOf(request) > LARGEST.frame) throw new BoardRefusal(413, 'This frame is too large.')
    const frame = await json(request).catch(refusing('Expected a frame with a title and HTML.'))
    return addPindrellFrame(boardDir, page, frame)
  }
}

/** Checks everything possible before reading or forwarding the request. */
function checkRequest(request: IncomingMessage, path: string, origin: string): void {
  const { method, headers } = request
  if (method !== 'GET' && method !== 'POST') throw new BoardRefusal(405, 'Unsupported Whiteboard request.')
  if (path !== PAGE_ROUTE && path !== FRAME_ROUTE && !BOARD_ROUTE.test(path))
    throw new BoardRefusal(404, 'Unknown Whiteboard request.')
  const isOwn = headers.origin === origin || (headers.origin === undefined && method === 'GET')
  if (!isOwn || headers['sec-fetch-site'] === 'cross-site')
    throw new BoardRefusal(403, 'Use the open project board for this action.')
  if (method === 'GET') return
  if (headers['content-type']?.split(';')[0]?.trim() !== 'application/json')
    throw new BoardRefusal(415, 'Expected a JSON board action.')
  const length = lengthOf(request)
  if (length < 1 || length > LARGEST.action) throw new BoardRefusal(413, 'This board action is too large.')
}

/** The server never reads more of a body than this. */
const lengthOf = ({ headers }: IncomingMessage): number => Number(headers['content-length'] ?? 0)

const refusing = (sentence: string) => (): never => {
  throw new BoardRefusal(400, sentence)
}

function sendJson(response: ServerResponse, body: unknown, status = 200): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
}
