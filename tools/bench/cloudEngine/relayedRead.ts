import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const reads = 40

/** Measures the time from the backend's request in the stream until it has the result. */
export const measure: Measure = screen =>
  withHome(async home => {
    const cwd = join(home, 'project')
    for (const folder of [cwd, join(home, '.tarquen')]) mkdirSync(folder)
    writeFileSync(join(cwd, 'notes.md'), 'A line of notes.\n'.repeat(5000))
    writeFileSync(join(home, '.tarquen/projects.json'), JSON.stringify([{ id: 'p1', path: cwd }]))

    const backend = await startReadingBackend()
    const env = { TARQUEN_BACKEND_URL: backend.url, TARQUEN_AUTH_TOKEN: 'bench' }
    const { page, stop } = await startApplication(home, screen, { env })
    const turn = {
      requestId: 'r1',
      threadId: 't1',
      model: 'nuvro:pro',
      useTools: true,
      cwd,
      message: 'read notes.md',
    }
    await page.evaluate(`new Promise((resolve, reject) => {
      tarquen.onChatEvent(({ type, error }) => (error ? reject(Error(error)) : type === 'end' && resolve()))
      tarquen.startNuvro2Chat(${JSON.stringify(turn)})
    })`)
    await stop()
    backend.close()
    return [{ name: 'A relayed read, there and back', unit: 'ms', runs: backend.runs, aim: 10 }]
  })

/** Starts a backend whose only turn asks for the same file again and again. */
async function startReadingBackend() {
  const runs: number[] = []
  let stream: ServerResponse
  let askedAt = 0

  function ask(): void {
    if (runs.length === reads) return void stream.end()
    const args = { type: 'read', path: 'notes.md' }
    askedAt = performance.now()
    stream.write(
      `data: ${JSON.stringify({ type: 'tool_call_request', call_id: randomUUID(), name: 'local_file_op', args })}\n\n`,
    )
  }

  const server = createServer(async (request, response) => {
    const body = await text(request)
    if (request.url === '/api/nuvro2/turn') {
      stream = response.writeHead(200, { 'Content-Type': 'text/event-stream' })
      return ask()
    }
    response.end('{}')
    if (!request.url?.endsWith('/tool-result')) return
    runs.push(performance.now() - askedAt)
    if (body.includes('A line of notes.')) ask()
    else stream.destroy()
  })
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  // With this address, the application takes the server for the cloud, and relays tools.
  return {
    url: `http://0.0.0.0:${(server.address() as AddressInfo).port}`,
    runs,
    close: () => server.close(),
  }
}
