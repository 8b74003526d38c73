/** Stands in for Muse's service. Every key but "wrong" is right; a message that begins with a behaviour gets it. */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'

const line = (chunk: object) => `data: ${JSON.stringify(chunk)}\r\n\r\n`
const piece = (content: string) => line({ choices: [{ index: 0, delta: { content } }] })

const behaviours: Record<string, (response: ServerResponse) => unknown> = {
  sleeps: response => response.write(piece('Let me see')),
  'breaks off': response => response.end(piece('Half')),
  'tells of an error': response => response.end(line({ error: { message: 'Overloaded' } })),
  garbles: response => response.end('data: {"choices\n'),
}

export async function startFakeMuse() {
  const asked: { authorization?: string; body: unknown }[] = []
  const server = createServer(async (incoming, response) => {
    if (incoming.url !== '/v1/chat/completions') return response.writeHead(404).end()
    const { authorization } = incoming.headers
    const body = (await json(incoming)) as { messages: { content: string }[] }
    asked.push({ authorization, body })
    if (authorization === 'Bearer wrong') return response.writeHead(401).end('{"error":"Invalid key: wrong"}')

    const words = body.messages[0]!.content.split('\n---\n').at(-1)!.trim()
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    const behaviour = Object.entries(behaviours).find(([beginning]) => words.startsWith(beginning))
    if (behaviour) return behaviour[1](response)
    const usage = line({ choices: [], usage: { prompt_tokens: 7, completion_tokens: 5, total_tokens: 12 } })
    const answer = Buffer.from(`: keep-alive\n\n${piece('You said: ')}${piece(words)}${usage}data: [DONE]`)
    // The network may cut anywhere, also within a character.
    const cut = answer.findIndex(byte => byte > 127) + 1
    response.write(answer.subarray(0, cut))
    await pause(10)
    response.end(answer.subarray(cut))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
