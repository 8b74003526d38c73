/** The zoom factor that the person chose for each site. */
import { createJsonFile } from '../../base/files/jsonFile'
import { isRecord, jsonOf } from '../../base/json/json'
import { readAtOnce, type StoreFile } from './storeFile'

const MAX_SITES = 200

/** By origin, the latest last. */
type Factors = Record<string, number>

export type BrowserZoomStore = ReturnType<typeof createBrowserZoomStore>

export function createBrowserZoomStore({ filePath, files }: StoreFile) {
  const stored =
    filePath &&
    createJsonFile<Factors>({
      file: filePath,
      empty: {},
      valueIn: factorsIn,
      queueFileOperation: files.queueFileOperation,
    })
  return {
    load: (): Map<string, number> =>
      new Map(Object.entries(factorsIn(jsonOf(readAtOnce(filePath) ?? '')) ?? {})),

    /** Keeps the choices of other windows. An unsaved factor holds while its window is open. */
    async save(origin: string, factor: number): Promise<void> {
      if (stored) await stored.change(factors => withFactor(origin, factor, factors)).catch(() => {})
    },
  }
}

function withFactor(origin: string, factor: number, { [origin]: _, ...others }: Factors): Factors {
  const changed = factor === 1 ? others : { ...others, [origin]: factor }
  return Object.fromEntries(Object.entries(changed).slice(-MAX_SITES))
}

const factorsIn = (json: unknown): Factors | undefined =>
  isRecord(json) ? Object.fromEntries(Object.entries(json).filter(isFactor)) : undefined

function isFactor(entry: [string, unknown]): entry is [string, number] {
  const [origin, factor] = entry
  return /^https?:\/\//.test(origin) && typeof factor === 'number' && factor > 0 && factor <= 5
}
