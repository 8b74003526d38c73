/** The models that an agent named when a chat last opened a session with it. No program is started to find them out. */
import { isDeepStrictEqual } from 'node:util'
import type { CatalogModel } from '../../../types'
import { readJsonFields } from '../../base/files/fileProbes'
import { inFileQueue, type QueueFileOperation } from '../../base/files/fileQueue'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { type Fields, listOf } from '../../base/json/fields'

export function createSessionModels(file: string, queueFileOperation: QueueFileOperation) {
  const load = async (): Promise<unknown[]> => listOf((await readJsonFields(file)).models)

  return {
    load,

    /** True when the saved list has changed. */
    async record(models: CatalogModel[], facts?: Fields): Promise<boolean> {
      if (models.length === 0) return false
      const saving = inFileQueue(queueFileOperation, file, async () => {
        if (isDeepStrictEqual(await load(), models)) return false
        await writeFileAtomic(
          file,
          JSON.stringify({ version: 1, updatedAt: Date.now(), ...facts, models }, null, 2),
        )
        return true
      })
      // The next session names them again.
      return saving.catch(() => false)
    },
  }
}
