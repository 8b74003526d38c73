import { type IncomingMessage, type ServerResponse, request as send } from 'node:http'
import { pipeline } from 'node:stream'
import { BoardRefusal } from './boardRefusal'

interface Forwarding {
  port: number
  path: string
  page: string
  /** Set for an agent's request. */
  actor?: string
}

/** Sends a request to the board server, without any of the sender's headers, and streams the answer back. */
export const forward = (
  request: IncomingMessage,
  response: ServerResponse,
  { port, path, page, actor }: Forwarding,
): Promise<void> =>
  new Promise((resolve, reject) => {
    if (response.destroyed) return resolve()
    const isWrite = request.method === 'POST'
    const headers = {
      Host: `127.0.0.1:${port}`,
      'X-Whiteboard-Sheet': page,
      ...(actor && { 'X-Whiteboard-By': actor }),
      ...(isWrite && {
        Origin: `http://127.0.0.1:${port}`,
        'Content-Type': 'application/json',
        'Content-Length': request.headers['content-length'],
      }),
    }
    const upstream = send({ host: '127.0.0.1', port, path, method: request.method, headers, agent: false })
    upstream.on('response', answer => {
      response.writeHead(answer.statusCode!, {
        'Content-Type': answer.headers['content-type'] ?? 'application/json',
      })
      // A broken answer closes the connection, which is the only way left to report it.
      pipeline(answer, response, () => resolve())
    })
    upstream.on('error', () =>
      reject(new BoardRefusal(503, 'The Whiteboard service closed. Reopen it from Apps.')),
    )
    response.once('close', () => upstream.destroy())
    if (isWrite) request.pipe(upstream)
    else upstream.end()
  })
