import { accessSync, constants, statSync } from 'node:fs'

export interface RipgrepNeeds {
  env: NodeJS.ProcessEnv
  /** Copies of the program that other packages bring along, best first. */
  bundledCopies: () => string[]
}

/** The ripgrep program to start. Looked up at the first search, never at start-up, and kept from then on. */
export function createRipgrepLookup({ env, bundledCopies }: RipgrepNeeds): () => string {
  let found: string | undefined
  return () => {
    found ??= candidates().find(isProgram) ?? 'rg'
    return found
  }

  function candidates(): string[] {
    const chosen = env.NUVRO_RG_BIN ? [env.NUVRO_RG_BIN] : []
    try {
      return [...chosen, ...bundledCopies()]
    } catch {
      return chosen
    }
  }
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
