/** The number of answers finished on this Mac, and nothing else about them. */
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { recordOf } from '../../base/json/fields'

export function createHomeTally(file: string, queueFileOperation: QueueFileOperation) {
  const stored = createJsonFile({
    file,
    empty: { turns: 0 },
    valueIn: json => {
      const turns = Number(recordOf(json).turns)
      return Number.isSafeInteger(turns) ? { turns: Math.max(0, turns) } : undefined
    },
    queueFileOperation,
  })
  /** Counted since the last successful write. */
  let unsaved = 0
  const save = async () => {
    const added = unsaved
    await stored.change(({ turns }) => ({ turns: turns + added, updatedAt: new Date().toISOString() }))
    unsaved -= added
  }
  let saving = Promise.resolve()

  return {
    async read(): Promise<number> {
      await saving
      const { turns } = await stored.read().catch(() => ({ turns: 0 }))
      return turns + unsaved
    },
    /** Never fails: the next successful write includes this one. */
    bump(): void {
      unsaved++
      saving = saving.then(save).catch(() => {})
    },
  }
}
