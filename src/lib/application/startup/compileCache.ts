import { existsSync, rmSync, statSync } from 'node:fs'
import nodeModule from 'node:module'
import { join } from 'node:path'

/** Node.js has it from 22.1 on. It checks each module against its source, so an update never runs old code. */
const { enableCompileCache: enable } = nodeModule as {
  enableCompileCache?: (folder: string) => { directory?: string }
}

export interface CompileCache {
  isPackaged: boolean
  folder: string
  /** A file that every build writes anew. */
  entry: string
}

/** Keeps the compiled form of what is loaded from here on for the next launch. Tells whether it does. */
export function enableCompileCache({ isPackaged, folder, entry }: CompileCache): boolean {
  if (!isPackaged || !enable) return false
  try {
    // The build names its files after their content, so those of the build before would never be used or replaced.
    const ofBuild = join(folder, String(Math.round(statSync(entry).mtimeMs)))
    if (!existsSync(ofBuild)) rmSync(folder, { recursive: true, force: true })
    return Boolean(enable(ofBuild).directory)
  } catch {
    return false
  }
}
