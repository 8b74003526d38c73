import { type FSWatcher, watch } from 'node:fs'

const NOTICE_DELAY_MS = 150

/** Calls `onChanged` once for each burst of changes. Throws when the file can't be watched. */
export function watchDocument(path: string, onChanged: () => void): () => void {
  let timer: NodeJS.Timeout | undefined
  let watcher: FSWatcher | undefined = start()
  return stop

  function start(): FSWatcher {
    return watch(path, { persistent: false }, kind => {
      if (kind === 'rename') followName()
      clearTimeout(timer)
      timer = setTimeout(tell, NOTICE_DELAY_MS)
    }).on('error', stop)
  }

  /** A watch stays with the file that it began on, and many editors save by putting another in its place. */
  function followName() {
    watcher?.close()
    try {
      watcher = start()
    } catch {
      // The file is gone, as `onChanged` will find out.
      watcher = undefined
    }
  }

  function tell() {
    // Some editors move the old file away before they write the new one.
    if (!watcher) followName()
    onChanged()
  }

  function stop() {
    clearTimeout(timer)
    watcher?.close()
  }
}
