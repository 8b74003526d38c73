/** The thread in which saved chats are searched. `chatSearch.ts` starts and asks it. */
import { parentPort, workerData } from 'node:worker_threads'
import { messageOf } from '../../base/errors'
import type { SearchRequest } from './chatSearch'
import { createChatSearchIndex } from './chatSearchIndex'

const index = createChatSearchIndex(workerData)

parentPort?.on('message', async ({ query, limit, answerTo }: SearchRequest) => {
  const work = query === undefined ? index.refresh() : index.search(query, { limit })
  const answer = await work.catch((error: unknown) => messageOf(error))
  answerTo.postMessage(answer)
  answerTo.close()
})
