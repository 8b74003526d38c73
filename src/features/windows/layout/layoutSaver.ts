/** When the layout is written. The file always describes the last set of windows that had a member. */
import type { LayoutFile, SavedWindow } from '../../../lib/windows/layout/layoutFile'

const SAVE_DELAY_MS = 1500

/** Without a file nothing is kept, and every save counts as done. */
export function createLayoutSaver(file: LayoutFile | undefined, windowsNow: () => SavedWindow[]) {
  let timer: NodeJS.Timeout | undefined
  let lastWrite = Promise.resolve(true)
  let isQuitting = false

  /** Takes the windows as they are at this moment. Answers whether they have reached the disk. */
  async function save(): Promise<boolean> {
    clearTimeout(timer)
    if (!file) return true
    const windows = isQuitting ? [] : windowsNow()
    if (windows.length === 0) return false
    lastWrite = file.write(windows).then(
      () => true,
      () => false,
    )
    return lastWrite
  }

  return {
    save,
    isQuitting: () => isQuitting,

    scheduleSave(): void {
      clearTimeout(timer)
      timer = setTimeout(save, SAVE_DELAY_MS).unref()
    },

    /** The windows that close from now on were open at the end, and stay in the file. */
    aboutToQuit(): void {
      void save()
      isQuitting = true
    },

    written: () => lastWrite,
  }
}
