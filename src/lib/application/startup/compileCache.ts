import nodeModule from 'node:module'

/** Node.js has it from 22.1 on. It checks each module against its source, so an update never runs old code. */
const { enableCompileCache: enable } = nodeModule as {
  enableCompileCache?: (folder: string) => { directory?: string }
}

/** Keeps the compiled form of what is loaded from here on for the next launch. Tells whether it does. */
export function enableCompileCache({ isPackaged, folder }: { isPackaged: boolean; folder: string }): boolean {
  if (!isPackaged || !enable) return false
  try {
    return Boolean(enable(folder).directory)
  } catch {
    return false
  }
}
