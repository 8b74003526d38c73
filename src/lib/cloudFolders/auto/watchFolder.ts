/** Reports edits in a project. If a watch fails, the regular syncs still find the edits, only later. */
import { type FSWatcher, watch } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { childPath, isSkippedFile, isSkippedFolder, REMOTE } from '../engine/names'

const KEPT_FILE = /(^|\/)\.nuvro-cloud\/revisions-v1\/[^/]+\/original$/

export function watchFolder(root: string, onChange: () => void, platform: NodeJS.Platform): () => void {
  const changed = (path: string | null) => {
    if (!path || (path !== basename(root) && isEdit(path.replaceAll('\\', '/')))) onChange()
  }
  if (platform === 'linux') return watchEachFolder(root, changed)
  const watcher = tryToWatch(root, true, (_, path) => changed(path))
  return () => watcher?.close()
}

/** Writing into an old version is a late save by an editor. */
const isEdit = (path: string) =>
  KEPT_FILE.test(path) || !(path.split('/').some(isSkippedFolder) || isSkippedFile(basename(path)))

/** Linux can't watch trees, and Node.js would walk all of `node_modules` in one blocking pass instead. */
function watchEachFolder(root: string, changed: (path: string | null) => void): () => void {
  const watchers = new Map<string, FSWatcher | undefined>()
  let isClosed = false

  async function follow(rel: string) {
    if (basename(rel) !== REMOTE && isSkippedFolder(basename(rel))) return
    const folder = join(root, rel)
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => null)
    // Another folder may have this name now.
    watchers.get(rel)?.close()
    watchers.delete(rel)
    if (!entries || isClosed) return
    const watcher = tryToWatch(folder, false, (event, name) => {
      changed(name && childPath(rel, name))
      if (name && event === 'rename') void follow(childPath(rel, name))
    })
    watchers.set(rel, watcher)
    for (const entry of entries) if (entry.isDirectory()) await follow(childPath(rel, entry.name))
  }

  void follow('')
  return () => {
    isClosed = true
    for (const watcher of watchers.values()) watcher?.close()
  }
}

function tryToWatch(
  folder: string,
  recursive: boolean,
  listener: (event: string, name: string | null) => void,
) {
  try {
    return watch(folder, { recursive, persistent: false }, listener).on('error', () => {})
  } catch {
    return undefined
  }
}
