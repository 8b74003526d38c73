import { chmodSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { singleFlight } from '../base/async/singleFlight'

/** The folder in which the application keeps its own data. No setting moves it: every module finds it from the home folder. */
export const tarquenDir = (home: string) => join(home, '.tarquen')
/** Where chats without a project work. */
export const scratchFolder = (home: string): string => join(tarquenDir(home), 'workspaces', '_scratch')

/** Chats, receipts and the log are nobody else's to read, also where an earlier version made the folder for everybody. */
export function makeDataFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  try {
    chmodSync(folder, 0o700)
  } catch {
    // Some volumes know no permissions.
  }
}

export interface DataFolderNeeds {
  home: string
  env: NodeJS.ProcessEnv
  /** Makes the folder a project: creates what is missing of its skeleton and leaves what is there. */
  layProjectSkeleton: (folder: string) => unknown
}

export interface DataFolder {
  TARQUEN_DIR: string
  /** The data folder's path, once the folder and its project skeleton are there. */
  ensureTarquenDirAsync: () => Promise<string>
  /** Where a started program works: the folder the caller gives, else the one that is set, else the data folder. */
  defaultSpawnCwdAsync: (cwd?: string) => Promise<string>
}

export function createDataFolder({ home, env, layProjectSkeleton }: DataFolderNeeds): DataFolder {
  const TARQUEN_DIR = tarquenDir(home)

  async function lay() {
    makeDataFolder(TARQUEN_DIR)
    await layProjectSkeleton(TARQUEN_DIR)
    return TARQUEN_DIR
  }

  /** At the first start many ask at once. */
  const ensureTarquenDirAsync = singleFlight(lay)

  return {
    TARQUEN_DIR,
    ensureTarquenDirAsync,
    defaultSpawnCwdAsync: async cwd => cwd || env.TARQUEN_CWD || ensureTarquenDirAsync(),
  }
}
