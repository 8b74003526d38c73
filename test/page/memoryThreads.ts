/** Saved chats in memory, as `lib/threads` keeps them in files. */
import { createKeyedQueue } from '../../src/lib/base/async/keyedQueue'
import type { ThreadFilesNeeds } from '../../src/lib/threads/threadFiles'
import type { SavedThreads } from '../../src/lib/threads/threadStore'
import type { Thread } from '../../src/types'

export function memoryThreads(
  saved: Map<string, Thread>,
  { deleteRest, deleted }: Required<Pick<ThreadFilesNeeds, 'deleteRest' | 'deleted'>>,
): SavedThreads {
  const inTurn = createKeyedQueue()
  const deletions = new Map<string, number>()
  const read = (id: string) => structuredClone(saved.get(id)) ?? null

  const updateThreadFile: SavedThreads['updateThreadFile'] = (
    projectId,
    id,
    update,
    afterWrite,
    beforeUpdate,
  ) =>
    inTurn(id, async () => {
      await beforeUpdate?.(read(id))
      const next = await update(read(id))
      if (!next) return null
      saved.set(id, structuredClone({ ...next, id, projectId }))
      await afterWrite?.(read(id)!)
      return read(id)
    })

  return {
    updateThreadFile,
    readThreadAsync: async (_, id) => read(id),
    wasDeleted: ({ id, createdAt }) => createdAt <= (deletions.get(id) ?? -1),
    deleteThreadFile: (projectId, id, mayDelete) =>
      inTurn(id, async () => {
        await mayDelete?.()
        await deleteRest(projectId, id)
        if (!saved.delete(id)) return false
        deletions.set(id, Date.now())
        deleted({ projectId, id }, id)
        return true
      }),
    listThreadsAsync: async projectId => [...saved.values()].filter(thread => thread.projectId === projectId),
    listLatestThreads: async () => [],
    recordChatGoalUpdates: async () => null,
  }
}
