/** How the application writes the loop's files: whole, and one write of a file after the other. */
import type { FileQueue } from '../../../base/files/fileQueue'
import type { Fields } from '../../../base/json/fields'
import { inFileQueue, writeJsonAtomic } from '../../../projects/ownFiles'
import { newReceiptPath } from '../receipts'

export type LoopFiles = ReturnType<typeof createLoopFiles>

export function createLoopFiles({ queueFileOperation, queueFileWrite }: FileQueue) {
  return {
    /** For state that the loop obeys. Rejects if the write fails. */
    save: (file: string, value: unknown) =>
      inFileQueue(queueFileOperation, file, () => writeJsonAtomic(file, value)),

    /** Answers its path. Never fails: the event has happened all the same. */
    async leaveReceipt(
      root: string,
      kind: string,
      { source = 'desktop-ui', ...fields }: Fields,
    ): Promise<string> {
      const path = newReceiptPath(root, kind)
      const receipt = { kind, source, createdAt: new Date().toISOString(), ...fields }
      await queueFileWrite(path, JSON.stringify(receipt, null, 2))
      return path
    },
  }
}
