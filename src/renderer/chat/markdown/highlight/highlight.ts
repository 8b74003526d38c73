import type { HighlightAnswer, HighlightRequest } from './highlight.worker'
import type { Token } from './tokens'

const waiting = new Map<number, (tokens: Token[] | undefined) => void>()
let worker: Worker | undefined
let lastId = 0

/** The colours of some code; nothing for a language that the highlighter doesn't know. */
export function highlight(code: string, language: string): Promise<Token[] | undefined> {
  worker ??= startWorker()
  const request: HighlightRequest = { id: ++lastId, code, language }
  worker.postMessage(request)
  return new Promise(resolve => waiting.set(request.id, resolve))
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight.worker.ts', import.meta.url), { type: 'module' })
  started.addEventListener('message', ({ data: { id, tokens } }: MessageEvent<HighlightAnswer>) => {
    waiting.get(id)?.(tokens)
    waiting.delete(id)
  })
  // Code without colours can be read as well.
  started.addEventListener('error', () => {
    for (const resolve of waiting.values()) resolve(undefined)
    waiting.clear()
  })
  return started
}
