/** All saved chats. */
import { join } from 'node:path'
import type { CodexThreadGoal, Thread, ThreadSummary } from '../../types'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { reconcileCodexGoals } from '../chat/codexGoals'
import { createBackgroundTapSweep } from './backgroundTaps'
import { createChatAttention } from './chatAttention'
import { createThreadFiles } from './threadFiles'
import { createThreadSummaries } from './threadSummaries'

export interface ThreadStoreNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
}

export type ThreadStore = ReturnType<typeof createThreadStore>

export function createThreadStore({ dataFolder, queueFileOperation }: ThreadStoreNeeds) {
  const { readThreadSummaries, readLatestSummaries, noteWritten } = createThreadSummaries()
  const attention = createChatAttention()
  const files = createThreadFiles({
    threadsFolder: join(dataFolder, 'threads'),
    queueFileOperation,
    written(thread, file) {
      // Without the index a list only takes longer.
      noteWritten(file, thread).catch(() => {})
      attention.noteThread(thread)
    },
  })

  return {
    ...files,
    attention,
    sweepDovuvuruBgEphemera: createBackgroundTapSweep(files),

    /** A project's chats, archived ones too, the latest first. */
    async listThreadsAsync(projectId: string): Promise<ThreadSummary[]> {
      const dir = files.projectThreadsDir(projectId)
      if (!dir) return []
      const summaries = await readThreadSummaries(dir)
      attention.noteSummaries(projectId, summaries)
      return summaries
    },

    /** The beginning of that list, without the archived ones, as far as it can be had at once. */
    async listLatestThreads(projectId: string, count: number): Promise<ThreadSummary[]> {
      const dir = files.projectThreadsDir(projectId)
      return dir ? readLatestSummaries(dir, count) : []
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
