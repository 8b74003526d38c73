/** Where the file browser was, so that it opens there again. */
import { finiteNumber, recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen:file-browser-place:v1'

export const PANEL_WIDTH = { preferred: 340, min: 260, max: 1100 }

export interface SavedPlace {
  rootPath: string | null
  mode: 'dir' | 'file'
  currentPath: string | null
  filePath: string | null
  panelWidth: number
  scrollTop: number
}

/** What is missing or broken reads as the top of no folder. */
export function readSavedPlace(): SavedPlace {
  const saved = recordOf(jsonOf(windowStorage.read(KEY) ?? ''))
  const width = finiteNumber(saved.panelWidth) ?? PANEL_WIDTH.preferred
  return {
    rootPath: textOf(saved.rootPath) || null,
    mode: saved.mode === 'file' ? 'file' : 'dir',
    currentPath: textOf(saved.currentPath) || null,
    filePath: textOf(saved.filePath) || null,
    panelWidth: Math.min(PANEL_WIDTH.max, Math.max(PANEL_WIDTH.min, width)),
    scrollTop: Math.max(0, finiteNumber(saved.scrollTop) ?? 0),
  }
}

export function savePlace(change: Partial<SavedPlace>): void {
  windowStorage.write(KEY, JSON.stringify({ ...readSavedPlace(), ...change }))
}
