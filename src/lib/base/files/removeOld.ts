import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

export interface RemoveOldOptions {
  olderThanMs: number
  nowMs?: number
  /** Which names of the folder are meant; without it all of them. */
  isMeant?: (name: string) => boolean
}

/** Removes from a folder what nobody has changed for so long, folders with all that is in them. Answers how many went. */
export async function removeOld(
  dir: string,
  { olderThanMs, nowMs = Date.now(), isMeant = () => true }: RemoveOldOptions,
): Promise<number> {
  let removed = 0
  for (const name of await readdir(dir).catch(() => [])) {
    if (!isMeant(name)) continue
    try {
      const path = join(dir, name)
      if (nowMs - (await stat(path)).mtimeMs < olderThanMs) continue
      await rm(path, { recursive: true })
      removed++
    } catch {
      // It has just gone, or can't be removed; the next time looks again.
    }
  }
  return removed
}
