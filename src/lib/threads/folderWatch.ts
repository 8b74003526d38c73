/**
 * Tells which JSON files of a folder have changed. Asking the disk about each of ten thousand chats takes longer than
 * anything else in listing them, and nearly always the answer is that nothing has changed.
 */
import { type FSWatcher, watch } from 'node:fs'
import { basename } from 'node:path'

/** The system may drop news when there is too much of it, so now and then every file counts as changed. */
const TRUSTED_FOR_MS = 60_000

export interface FolderWatch {
  /** The names of the files that have changed since the last call; null when any file may have. */
  takeChanges(): Promise<string[] | null>
  /** For our own writes: some systems tell of them late. */
  note(file: string): void
  close(): void
}

export function createFolderWatch(dir: string): FolderWatch {
  const changed = new Set<string>()
  let watcher: FSWatcher | undefined
  let trustedUntil = 0

  function close(): void {
    watcher?.close()
    watcher = undefined
  }

  function begin(): void {
    close()
    changed.clear()
    trustedUntil = performance.now() + TRUSTED_FOR_MS
    try {
      watcher = watch(dir, { persistent: false }, (_event, file) => {
        // Its own name means that the folder has been moved or deleted.
        if (!file || file === basename(dir)) close()
        else if (file.endsWith('.json')) changed.add(file)
      })
      watcher.on('error', close)
    } catch {
      // No such folder, or the system watches no more of them: each call looks at every file.
    }
  }

  return {
    async takeChanges() {
      await newsHasArrived()
      if (!watcher || performance.now() > trustedUntil) {
        begin()
        return null
      }
      const files = [...changed]
      changed.clear()
      return files
    },
    note: file => void changed.add(file),
    close,
  }
}

/** Node.js looks for news of files once between two `setImmediate`s. */
async function newsHasArrived(): Promise<void> {
  await new Promise(setImmediate)
  await new Promise(setImmediate)
}
