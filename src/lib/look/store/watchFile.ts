/** Tells when somebody changes one file, even while the file or its folder doesn't exist. */
import { existsSync, type FSWatcher, watchFile as pollFile, unwatchFile, watch } from 'node:fs'
import { basename, dirname, relative, sep } from 'node:path'

/** Editors write in several steps. */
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
        // Its own name means that the folder has been moved or deleted.
        if (own !== watcher || (name && name !== awaited && name !== basename(folder))) return
        clearTimeout(settling)
        settling = setTimeout(() => {
          // First the new watch, then the look at the file: nothing happens unseen between the two.
          arm()
          changed()
        }, SETTLED_MS)
      })
      watcher = own
      own.on('error', poll)
    } catch {
      // The system watches no more folders.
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
