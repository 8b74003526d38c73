/** All saved chats. */
import { join } from 'node:path'
import type { CodexThreadGoal, Thread, ThreadSummary } from '../../types'
import { ignoreFailure } from '../base/async/outcomes'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { reconcileCodexGoals } from '../chat/codexGoals'
import { createBackgroundTapSweep } from './backgroundTaps'
import { createChatAttention } from './chatAttention'
import { createThreadFiles, type ThreadFilesNeeds } from './threadFiles'
import { createThreadSummaries } from './threadSummaries'

export interface ThreadStoreNeeds extends Pick<ThreadFilesNeeds, 'deleteRest'> {
  dataFolder: string
  queueFileOperation: QueueFileOperation
  /** Hears of every chat that was deleted, by whomever. */
  deleted?: (chat: Pick<Thread, 'projectId' | 'id'>) => void
}

export type ThreadStore = ReturnType<typeof createThreadStore>

/** The part that serves windows. */
export type SavedThreads = Omit<
  ThreadStore,
  'attention' | 'projectThreadsDir' | 'sweepDovuvuruBgEphemera' | 'writeThread'
>

export function createThreadStore({ dataFolder, queueFileOperation, deleteRest, deleted }: ThreadStoreNeeds) {
  const { readThreadSummaries, readLatestSummaries, noteWritten, noteDeleted } = createThreadSummaries()
  const attention = createChatAttention()
  const threadsFolder = join(dataFolder, 'threads')
  const files = createThreadFiles({
    threadsFolder,
    queueFileOperation,
    deleteRest,
    written(thread, file) {
      // Without the index a list only takes longer.
      noteWritten(file, thread).catch(() => {})
      attention.noteThread(thread)
    },
    deleted(chat, file) {
      noteDeleted(file).catch(() => {})
      attention.noteThread({ ...chat, messages: [] })
      void ignoreFailure(async () => {
        const { forgetWords } = await import('./search/wordIndex')
        forgetWords(threadsFolder, file)
      })
      deleted?.(chat)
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

    /** The latest unarchived chats, as far as the index can tell at once. */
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
