/** Reports changes of one file, even while the file or its folder doesn't exist. */
import { existsSync, type FSWatcher, watchFile as pollFile, unwatchFile, watch } from 'node:fs'
import { basename, dirname, relative, sep } from 'node:path'

/** Editors write in several steps, so this waits for the last. */
const SETTLED_MS = 150
const POLL_MS = 500

export function watchFile(file: string, changed: () => void): () => void {
  let watcher: FSWatcher | undefined
  let settling: NodeJS.Timeout | undefined
  let isStopped = false

  const poll = () => {
    if (isStopped) return
    watcher?.close()
    pollFile(file, { interval: POLL_MS, persistent: false }, changed)
    changed()
  }

  function arm(): void {
    watcher?.close()
    const folder = nearestFolder(dirname(file))
    const awaited = relative(folder, file).split(sep)[0]
    try {
      const own = watch(folder, { persistent: false }, (_event, name) => {
        // An event with the folder's own name means that it was moved or deleted.
        if (own !== watcher || (name && name !== awaited && name !== basename(folder))) return
        clearTimeout(settling)
        settling = setTimeout(() => {
          // Starts the new watch before checking the file, so that no change in between is missed.
          arm()
          changed()
        }, SETTLED_MS)
      })
      watcher = own
      own.on('error', poll)
    } catch {
      // The system can't watch more folders, so this polls instead.
      poll()
    }
  }

  arm()
  return () => {
    isStopped = true
    clearTimeout(settling)
    watcher?.close()
    unwatchFile(file, changed)
  }
}

function nearestFolder(folder: string): string {
  let nearest = folder
  while (!existsSync(nearest) && nearest !== dirname(nearest)) nearest = dirname(nearest)
  return nearest
}
