/** The zoom factor that the person chose for each origin. */
import { recordOf } from '../../base/json/fields'
import { readSmallJson, type StoreFile } from './storeFile'

export type BrowserZoomStore = ReturnType<typeof createBrowserZoomStore>

export const createBrowserZoomStore = ({ filePath, files }: StoreFile) => ({
  load: (): Map<string, number> => new Map(Object.entries(recordOf(readSmallJson(filePath))).filter(isZoom)),

  async save(factors: ReadonlyMap<string, number>): Promise<void> {
    if (filePath) await files.queueFileWrite(filePath, JSON.stringify(Object.fromEntries(factors)))
  },
})

function isZoom(entry: [string, unknown]): entry is [string, number] {
  const [origin, factor] = entry
  return /^https?:\/\//.test(origin) && typeof factor === 'number' && factor > 0 && factor <= 5
}
