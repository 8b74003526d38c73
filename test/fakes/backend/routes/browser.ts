/** Browser steps for the person's computer. A poll is held until there is one. */
import { EventEmitter, once } from 'node:events'
import type { ServerResponse } from 'node:http'
import { json } from '../answers'
import type { Routes } from '../routing'

const HOLD_MS = 25_000

const queued: object[] = []
const news = new EventEmitter()
let lastId = 0

/** Queues a step, and answers the result that the computer posts. */
export async function handOut(job_id: string, name: string, args = {}): Promise<Record<string, unknown>> {
  const id = `call-${++lastId}`
  const posted = once(news, id)
  queued.push({ id, job_id, name, args })
  news.emit('queued')
  return (await posted)[0]
}

export const routes: Routes = {
  'POST /api/desktop/browser/presence': () => ({ ok: true }),
  'GET /api/desktop/browser/next': () => hold,
  'POST /api/desktop/browser/result': ({ body }) => ({ ok: news.emit(String(body.id), body) }),
}

function hold(response: ServerResponse): void {
  const answer = () => {
    stopWaiting()
    const call = queued.shift()
    if (call) json(call)(response)
    else response.writeHead(204).end()
  }
  const stopWaiting = () => {
    clearTimeout(timer)
    news.off('queued', answer)
  }
  const timer = setTimeout(answer, queued.length > 0 ? 0 : HOLD_MS)
  news.once('queued', answer)
  response.on('close', stopWaiting)
}
