/** Asks for words in saved chats. A thread of its own goes through them: after years, that would hold up every window. */
import { once } from 'node:events'
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads'
import type { ChatSearchIndex } from './chatSearchIndex'

export interface SearchRequest {
  /** Without one, only the changed chats are read, for the search that follows. */
  query?: string
  limit?: number
  answerTo: MessagePort
}

export type SearchChats = (
  request: Omit<SearchRequest, 'answerTo'>,
) => Promise<Awaited<ReturnType<ChatSearchIndex['search']>>>

export function createChatSearch(threadsFolder: string): SearchChats {
  let thread: Worker | undefined

  function startThread(): Worker {
    const started = new Worker(new URL('chatSearchThread.js', import.meta.url), { workerData: threadsFolder })
    started.unref()
    // The waiting request fails by itself.
    started.on('error', () => {})
    started.once('exit', () => {
      thread = undefined
    })
    return started
  }

  return async request => {
    thread ??= startThread()
    const { port1: answers, port2: answerTo } = new MessageChannel()
    thread.postMessage({ ...request, answerTo }, [answerTo])
    const [answer] = await Promise.race([once(answers, 'message'), once(answers, 'close')])
    if (typeof answer === 'object') return answer
    throw new Error(answer ?? 'The search has broken off.')
  }
}
