/** The tabs of the first window that used its browser, for the next start. */
import { createJsonFile } from '../../base/files/jsonFile'
import { isRecord, jsonOf } from '../../base/json/json'
import type { BrowserSession } from '../surface/session'
import { readAtOnce, type StoreFile } from './storeFile'

const WRITE_DELAY_MS = 200

export function createSessionFile({ filePath, files }: StoreFile) {
  const stored =
    filePath &&
    createJsonFile<object>({
      file: filePath,
      empty: {},
      valueIn: json => (isRecord(json) ? json : undefined),
      queueFileOperation: files.queueFileOperation,
    })
  let isTaken = false
  let isRestored = false
  let unsaved: BrowserSession | undefined
  let timer: NodeJS.Timeout | undefined
  let written: Promise<unknown> = Promise.resolve()

  /**
   * Returns the session once. Undefined while the file can't be read: the next call retries, and nothing overwrites it
   * until then.
   */
  function takeSession(): unknown {
    if (isRestored) return
    const text = readAtOnce(filePath)
    isRestored = text !== undefined
    return jsonOf(text ?? '')
  }

  function scheduleBrowserSessionWrite(session: BrowserSession): void {
    unsaved = session
    clearTimeout(timer)
    timer = setTimeout(flush, WRITE_DELAY_MS).unref()
  }

  /** Never fails: the next change saves these tabs too. */
  async function flush(): Promise<void> {
    clearTimeout(timer)
    const session = unsaved
    unsaved = undefined
    if (stored && session && isRestored) written = stored.change(() => session).catch(() => {})
    await written
  }

  return {
    flush,
    /** Options for a new surface. Only the first caller gets to restore and save tabs. */
    take() {
      if (isTaken) return {}
      isTaken = true
      return { takeSession, onSessionChange: scheduleBrowserSessionWrite }
    },
  }
}
