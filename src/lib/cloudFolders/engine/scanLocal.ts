/** Lists the files that this computer would send. */
import { type Dirent, lstat as lstatCallback } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Git } from '../../base/process/git'
import { gitIgnoredInto } from './gitIgnored'
import { inParallel } from './inParallel'
import { type Fingerprint, hashFile, MAX_FILE_BYTES, type Side } from './listing'
import { childPath, isSafeCloudRelPath, isSecretName, isSkippedFile, isSkippedFolder, REMOTE } from './names'
import { type RecordVersions, type Retained, recover } from './revisions'

const MAX_FILES = 20_000
const MAX_TOTAL_BYTES = 2 * 2 ** 30
const FILES_AT_ONCE = 32

/** Takes half the time of the version in `fs/promises`, which matters for 20,000 files. */
const lstat = promisify(lstatCallback)

/** Files and records that aren't read again while they look unchanged. */
export interface HashCache {
  /** `m` is the time of the last change. */
  files: Map<string, Fingerprint & { m: number }>
  records: RecordVersions
}

export interface Scan extends Side {
  bytes: number
  cache: HashCache
  /** Files that look like secrets. */
  held: string[]
  /** The git repositories in the tree; the root's path is empty. */
  repos: string[]
  retained: Retained
}

export async function scanLocal(root: string, cache: HashCache, git: Git): Promise<Scan> {
  const scan: Scan = {
    files: new Map(),
    leftOut: [],
    bytes: 0,
    cache: { files: new Map(), records: new Map() },
    held: [],
    repos: [],
    retained: { bytes: 0, files: 0, allocatedBytes: 0, budgetBytes: 0 },
  }
  const ignored = new Set<string>()
  const tooBig: string[] = []
  await walk('')
  scan.leftOut.push(...tooBig.sort())
  return scan

  async function walk(rel: string) {
    const dir = join(root, rel)
    const entries = await entriesOf(dir, rel)
    const mayBeRepo = rel === '' || entries.some(({ name }) => name.toLowerCase() === '.git')
    if (mayBeRepo && (await gitIgnoredInto(git, dir, rel, ignored))) scan.repos.push(rel)

    const folders: string[] = []
    await inParallel(entries, FILES_AT_ONCE, async entry => {
      const path = childPath(rel, entry.name)
      // An ignored link is left out like any other: git refuses to judge the cloud's files below it.
      if (ignored.has(path.normalize()) && !entry.isSymbolicLink()) return
      if (entry.isDirectory()) {
        if (!isSkippedFolder(entry.name)) folders.push(path)
      } else if (!entry.isFile()) scan.leftOut.push(path)
      else if (isSkippedFile(entry.name)) return
      else if (isSecretName(entry.name)) scan.held.push(path)
      else if (!isSafeCloudRelPath(path)) scan.leftOut.push(path)
      else await list(path)
    })
    for (const folder of folders) await walk(folder)
  }

  /** Includes files that were just recovered. */
  async function entriesOf(dir: string, rel: string): Promise<Dirent[]> {
    let entries = await readdir(dir, { withFileTypes: true })
    if (entries.some(({ name }) => name === REMOTE)) {
      await recover(dir, rel, { known: cache.records, next: scan.cache.records, retained: scan.retained })
      entries = await readdir(dir, { withFileTypes: true })
    }
    return entries.sort((one, other) => (one.name < other.name ? -1 : 1))
  }

  async function list(path: string) {
    const file = `${root}/${path}`
    const { size: s, mtimeMs: m } = await lstat(file)
    if (s > MAX_FILE_BYTES) return void tooBig.push(path)
    const known = cache.files.get(path)
    const h = known?.s === s && known.m === m ? known.h : await hashFile(file)
    scan.files.set(path, { h, s })
    scan.cache.files.set(path, { h, s, m })
    scan.bytes += s
    if (scan.files.size > MAX_FILES || scan.bytes > MAX_TOTAL_BYTES)
      throw new Error(
        `This folder is too big for now: more than ${MAX_FILES} files or 2 GB after leaving out what git ignores.`,
      )
  }
}
