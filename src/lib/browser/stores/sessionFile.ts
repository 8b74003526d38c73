/** The tabs of the first window that used its browser, for the next start. */
import type { BrowserSession } from '../surface/session'
import { readSmallJson, type StoreFile } from './storeFile'

const WRITE_DELAY_MS = 200

export function createSessionFile({ filePath, files }: StoreFile) {
  let isTaken = false
  let unsaved: BrowserSession | undefined
  let timer: NodeJS.Timeout | undefined
  let written = Promise.resolve()

  function scheduleBrowserSessionWrite(session: BrowserSession): void {
    unsaved = session
    clearTimeout(timer)
    timer = setTimeout(flush, WRITE_DELAY_MS).unref()
  }

  function flush(): Promise<void> {
    clearTimeout(timer)
    if (filePath && unsaved) written = files.queueFileWrite(filePath, JSON.stringify(unsaved))
    unsaved = undefined
    return written
  }

  return {
    flush,
    /** For a new surface's options. Only the first to ask restores and saves. */
    take() {
      if (isTaken) return {}
      isTaken = true
      return { initialSession: readSmallJson(filePath), onSessionChange: scheduleBrowserSessionWrite }
    },
  }
}
