/** All saved chats. */
import { join } from 'node:path'
import type { CodexThreadGoal, Thread, ThreadSummary } from '../../types'
import type { QueueFileOperation } from '../files/fileQueue'
import { reconcileCodexGoals } from '../records/codexGoals'
import type { ThreadNeighbours } from './neighbours'
import { createThreadFiles } from './threadFiles'
import { createThreadSummaries } from './threadSummaries'

export interface ThreadStoreNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
  neighbours: Pick<ThreadNeighbours, 'attention'>
}

export type ThreadStore = ReturnType<typeof createThreadStore>

export function createThreadStore({ dataFolder, queueFileOperation, neighbours }: ThreadStoreNeeds) {
  const { readThreadSummaries, noteWritten } = createThreadSummaries()
  const files = createThreadFiles({
    threadsFolder: join(dataFolder, 'threads'),
    queueFileOperation,
    written(thread, file) {
      noteWritten(file)
      neighbours.attention.noteThread(thread)
    },
  })

  return {
    ...files,

    /** A project's chats, archived ones too, the latest first. */
    async listThreadsAsync(projectId: string): Promise<ThreadSummary[]> {
      const dir = files.projectThreadsDir(projectId)
      if (!dir) return []
      const summaries = await readThreadSummaries(dir)
      neighbours.attention.noteSummaries(projectId, summaries)
      return summaries
    },

    /** Goals that went on after their reply had ended. Null when that is no news to the chat. */
    recordChatGoalUpdates(
      projectId: string,
      threadId: string,
      goals: readonly CodexThreadGoal[],
    ): Promise<Thread | null> {
      return files.updateThreadFile(projectId, threadId, stored => {
        const messages = stored && reconcileCodexGoals(stored.messages, goals)
        return messages && messages !== stored.messages ? { ...stored, messages } : null
      })
    },
  }
}
