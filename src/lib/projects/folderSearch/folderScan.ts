import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { shouldSkipPath } from './shouldSkipPath'

const SCAN_TTL_MS = 60_000
const SCAN_MAX = 4000

/** Where people keep their projects, below their home folder. */
const DEEP_ROOTS = ['Developer', 'Projects', 'code', 'src', 'work', 'dev', 'repos', 'github', 'conductor']

export interface FolderScan {
  /** Grows while the scan runs, so that a slow folder holds back nothing that came before it. */
  found: readonly string[]
  complete: boolean
  done: Promise<void>
}

/** Answers the scan that runs or has just ended, and otherwise starts one. */
export function createFolderScan(
  home: string,
  platform: NodeJS.Platform,
  deepRoots: readonly string[] = DEEP_ROOTS,
): () => FolderScan {
  let latest: FolderScan | undefined
  let endedAt = 0

  async function walk(folder: string, levels: number, found: string[]): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (found.length >= SCAN_MAX) return
      const path = join(folder, entry.name)
      if (!entry.isDirectory() || shouldSkipPath(path, home, platform)) continue
      found.push(path)
      if (levels > 1) await walk(path, levels - 1, found)
    }
  }

  async function walkAll(found: string[]): Promise<void> {
    await walk(home, 1, found)
    // As the disk spells them: on a Mac "projects" opens under "Projects" too, and would be offered under a wrong name.
    const inHome = [...found]
    for (const name of deepRoots) {
      const root = join(home, name).toLowerCase()
      for (const folder of inHome) if (folder.toLowerCase() === root) await walk(folder, 3, found)
    }
  }

  return function scan() {
    if (latest && (!latest.complete || Date.now() - endedAt < SCAN_TTL_MS)) return latest
    const found: string[] = []
    const run: FolderScan = {
      found,
      complete: false,
      done: walkAll(found).finally(() => {
        run.complete = true
        endedAt = Date.now()
      }),
    }
    latest = run
    return run
  }
}
