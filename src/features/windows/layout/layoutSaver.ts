/** When the layout is saved. The file always describes the last set of windows that wasn't empty. */
import type { LayoutFile, SavedWindow } from '../../../lib/windows/layout/layoutFile'

const SAVE_DELAY_MS = 1500

/** Without a file nothing is saved, and every save counts as successful. */
export function createLayoutSaver(file: LayoutFile | undefined, windowsNow: () => SavedWindow[]) {
  let timer: NodeJS.Timeout | undefined
  let lastWrite = Promise.resolve(true)
  let isQuitting = false

  /** Saves the current windows. Returns whether they have reached the disk. */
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

    /** Windows that close from now on were open at the end, and stay in the file. */
    aboutToQuit(): void {
      void save()
      isQuitting = true
    },

    written: () => lastWrite,
  }
}
