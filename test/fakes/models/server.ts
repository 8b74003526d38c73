/**
 * The model services of the coding engines, on this machine and for the running test:
 *
 *     const models = await serveModels({
 *       'Hello': [{ says: 'Hello there.' }],
 *       'Fix it': [{ calls: 'Edit', with: { … } }, { says: 'Fixed.' }],
 *     })
 *
 * A message of the person gets the turn whose name it begins with.
 */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'
import { messagesApi } from './messagesApi'
import { type Content, type Move, movesAfter } from './moves'
import { responsesApi } from './responsesApi'
import type { ModelService, Question } from './service'

export interface Asked extends Question {
  /** How it went on: an answer may be given up by whoever waits for it. */
  state: 'answering' | 'answered' | 'given up'
}

const services = [messagesApi, responsesApi]

export async function serveModels(turns: Record<string, Move[]>) {
  const asked: Asked[] = []
  const server = createServer(async (request, response) => {
    const service = services.find(({ path }) => request.url?.split('?')[0] === path)
    if (!service) return response.writeHead(404).end('{}')
    const question = service.read(await text(request))
    const entry: Asked = { ...question, state: 'answering' }
    asked.push(entry)
    response.on('close', () => {
      entry.state = response.writableFinished ? 'answered' : 'given up'
    })
    const name = Object.keys(turns).find(beginning => question.message.startsWith(beginning))
    const turn = name === undefined ? [{ says: 'Nobody told me.' }] : turns[name]!
    answer(response, service, question.model, movesAfter(question.results.length, turn))
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Every request so far, the oldest first. */
    asked,
  }
}

function answer(response: ServerResponse, service: ModelService, model: string, moves: readonly Move[]) {
  const told: Content[] = []
  const tell = (events: { type: string }[]) => {
    if (!response.headersSent) response.writeHead(200, { 'content-type': 'text/event-stream' })
    for (const event of events) response.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`)
  }
  for (const move of moves) {
    if (move === 'goes silent') return
    if (move === 'breaks off') return response.destroy()
    if ('refuses' in move) {
      const { status, body } = service.refuse(move.refuses)
      return response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    }
    if (told.length === 0) tell(service.begin(model))
    tell(service.write(move, told.length))
    told.push(move)
  }
  tell(service.end(told))
  response.end()
}
