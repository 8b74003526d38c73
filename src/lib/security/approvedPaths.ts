/**
 * The files and folders that the person gave the application besides their projects. These grants live in the main
 * process alone: nothing a page stores or sends adds to them.
 */
import { realpath } from 'node:fs/promises'
import { isAbsolute, join, resolve } from 'node:path'
import { readTextUnlessMissing } from '../base/files/fileProbes'
import { listOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'

const ROOT_CACHE_MS = 5_000
const MOST_CACHED_ROOTS = 512

export interface ApprovedPathsNeeds {
  /** The app-data folder; it holds the single files that were approved in earlier runs. */
  userDataFolder: string
  now?: () => number
}

export type ApprovedPaths = ReturnType<typeof createApprovedPaths>

export function createApprovedPaths({ userDataFolder, now = Date.now }: ApprovedPathsNeeds) {
  const sessionApprovedReadPaths = new Set<string>()
  const sessionApprovedReadRoots = new Set<string>()
  const canonicalRoots = new Map<string, { path: Promise<string>; until: number }>()
  let loaded: Promise<boolean> | undefined

  /**
   * The path with its links resolved; as it is when nothing is there. Always asked of the disk: a link that was
   * made or moved a moment ago must not pass as what it was.
   */
  async function canonicalExistingPathAsync(path: string): Promise<string> {
    const absolute = resolve(path)
    return realpath(absolute).catch(() => absolute)
  }

  /** For an approved folder that many checks in a row compare with: the answer may be five seconds old. */
  function canonicalRootPath(root: string): Promise<string> {
    const absolute = resolve(root)
    const known = canonicalRoots.get(absolute)
    if (known && now() < known.until) return known.path
    const path = canonicalExistingPathAsync(absolute)
    canonicalRoots.set(absolute, { path, until: now() + ROOT_CACHE_MS })
    const [first] = canonicalRoots.keys()
    if (canonicalRoots.size > MOST_CACHED_ROOTS) canonicalRoots.delete(first!)
    return path
  }

  async function readSelectedFiles(): Promise<boolean> {
    for (const path of listOf(
      jsonOf(await readTextUnlessMissing(join(userDataFolder, 'selected-files.json'))),
    ))
      if (typeof path === 'string' && isAbsolute(path)) sessionApprovedReadPaths.add(path)
    return true
  }

  return {
    sessionApprovedReadPaths,
    sessionApprovedReadRoots,
    canonicalExistingPathAsync,
    canonicalRootPath,

    /** Compares as the disk spells it: a Mac also opens a file by other capitals or differently composed accents. */
    isApprovedFileAsync: async (path: string): Promise<boolean> =>
      sessionApprovedReadPaths.has(await canonicalExistingPathAsync(path)),

    /**
     * Settles when the files approved in earlier runs are known; they are read once. False while they can't be read:
     * the next call tries again, and until then nothing may replace their record.
     */
    loadApprovedFilePathsAsync(): Promise<boolean> {
      loaded ??= readSelectedFiles().catch(() => {
        loaded = undefined
        return false
      })
      return loaded
    },

    /** For the folders granted in earlier runs: at start-up nothing may wait for, or wake, a disk. */
    approveReadRootWithoutFs(path: unknown): void {
      if (typeof path === 'string' && path) sessionApprovedReadRoots.add(resolve(path))
    },

    async sameProjectPathAsync(first: unknown, second: unknown): Promise<boolean> {
      if (typeof first !== 'string' || typeof second !== 'string' || !first || !second) return false
      if (resolve(first) === resolve(second)) return true
      return (await canonicalExistingPathAsync(first)) === (await canonicalExistingPathAsync(second))
    },
  }
}
