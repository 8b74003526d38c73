/** Tells of edits in a project. A watch that fails is no matter: the tick finds the edits too, only later. */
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

/** A write into a kept file is a late save of an editor. */
const isEdit = (path: string) =>
  KEPT_FILE.test(path) || !(path.split('/').some(isSkippedFolder) || isSkippedFile(basename(path)))

/** Linux watches no trees, and Node.js would make up for it by walking all of `node_modules` in one blocking pass. */
function watchEachFolder(root: string, changed: (path: string | null) => void): () => void {
  const watchers = new Map<string, FSWatcher | undefined>()
  let isClosed = false

  async function follow(rel: string) {
    if (basename(rel) !== REMOTE && isSkippedFolder(basename(rel))) return
    const folder = join(root, rel)
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => null)
    // The name may have passed to another folder.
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
