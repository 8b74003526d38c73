/**
 * The model services of the coding engines, on this machine and for the running test. What a model does depends on how
 * the person's last message begins:
 *
 *     const models = await serveModels({
 *       Hello: [{ thinks: 'A greeting.' }, { says: 'Hello there.' }],
 *       'Fix it': [{ calls: 'Edit', with: { … } }, { says: 'Fixed.' }],
 *     })
 */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'
import { messagesApi } from './messagesApi'
import { answersOf, type Content, type Move } from './moves'
import { responsesApi } from './responsesApi'
import type { ModelService, StreamEvent, Told } from './service'

/** A request to a model. */
export interface Asked {
  model: string
  /** All that the person has written in this chat, the oldest first. */
  messages: string[]
  /** The whole conversation, with the notes that the engine and the application have put into it. */
  reads: string
  /** What tools have given back to the model since the last message. */
  results: string[]
  /** An answer is given up by the engine, or by a model that breaks off. */
  answer: 'on its way' | 'complete' | 'given up'
}

const services = [messagesApi, responsesApi]

type Turns = Record<string, Move[]>

export async function serveModels(turns: Turns) {
  const models = await openModels()
  onTestFinished(models.close)
  models.serve(turns)
  return models
}

/** For several tests. */
export async function openModels() {
  let turns: Turns = {}
  let asked: Asked[] = []
  const server = createServer(async (incoming, response) => {
    const service = services.find(({ path }) => path === incoming.url?.split('?')[0])
    if (!service) return response.writeHead(404).end()
    const { model, history, isForTitle } = service.read(await text(incoming))
    const reads = history.map(({ text }) => text).join('\n')
    const request: Asked = { model, reads, ...whatMatters(history), answer: 'on its way' }
    if (!isForTitle) asked.push(request)
    response.on('close', () => {
      request.answer = response.writableFinished ? 'complete' : 'given up'
    })
    const answers = answersOf(turnFor(request.messages.at(-1)))
    await perform(answers[request.results.length] ?? answers.at(-1)!, model, service, response)
  })
  const turnFor = (message = '') =>
    Object.entries(turns).find(([beginning]) => message.startsWith(beginning))?.[1] ?? [{ says: 'What?' }]
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Every request so far for an answer in the chat, the oldest first. */
    get asked() {
      return asked
    },
    /** Begins anew, with other turns. */
    serve(next: Turns) {
      turns = next
      asked = []
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function whatMatters(history: Told[]): Pick<Asked, 'messages' | 'results'> {
  const messages = history
    .map(({ by, text }) => ({ by, text: by === 'person' ? withoutNotes(text) : text }))
    .filter(({ text }) => text)
  const last = messages.findLastIndex(({ by }) => by === 'person')
  return {
    messages: messages.filter(({ by }) => by === 'person').map(({ text }) => text),
    results: messages.slice(last + 1).map(({ text }) => text),
  }
}

/** Engines, and the application too, put notes for the model around the person's words. */
const withoutNotes = (text: string) =>
  text
    .replace(/<([\w-]+)>[\s\S]*?<\/\1>/g, '')
    .split(/(?:^|\n\n)\s*---\n\n/)
    .at(-1)!
    .trim()

async function perform(
  moves: readonly Move[],
  model: string,
  service: ModelService,
  response: ServerResponse,
) {
  const contents: Content[] = []
  const tell = (events: StreamEvent[]) => {
    for (const event of events) response.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`)
  }
  for (const move of moves) {
    if (move === 'goes silent') return
    // Earlier pieces still arrive.
    if (move === 'breaks off') return response.socket?.end()
    if ('meanwhile' in move) {
      await move.meanwhile()
      continue
    }
    if ('refuses' in move) {
      const { status, body } = service.refuse(move.refuses)
      return response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    }
    if (contents.length === 0) {
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      tell(service.begin(model))
    }
    tell(service.write(move, contents.length))
    contents.push(move)
  }
  tell(service.end(contents))
  response.end()
}
