/** The files below a folder, to be found by name. */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { FileIndex, IndexedFile } from '../../types'
import { isMarkdownPath, MARKDOWN_EXTENSIONS } from '../docs/markdownPath'
import { isHiddenName, KEPT_HIDDEN_FOLDERS } from './listFolder'
import type { FilesNeighbours } from './neighbours'

const MOST_WALKED_FILES = 4000
const DEEPEST_LEVEL = 10
// biome-ignore format: a list of words
const QUICK_OPEN_SKIP_DIRS: ReadonlySet<string> = new Set([
  '.git', 'dist', 'build', 'out', '.next', 'coverage', '.cache', '.turbo', 'vendor', '.venv', '__pycache__', 'release',
  'node_modules', 'dist-electron',
])

/** Markdown documents only, unless `all` are asked for. */
export async function indexFiles(
  root: string,
  all: boolean,
  { listWorkspaceFiles }: FilesNeighbours,
): Promise<FileIndex> {
  const indexed = await listWorkspaceFiles(root, {
    all,
    exts: MARKDOWN_EXTENSIONS,
    skipDirs: QUICK_OPEN_SKIP_DIRS,
    keepHiddenDirs: KEPT_HIDDEN_FOLDERS,
  }).catch(() => null)
  return indexed ?? walk(root, all)
}

async function walk(root: string, all: boolean): Promise<FileIndex> {
  const files: IndexedFile[] = []

  async function read(folder: string, prefix: string, level: number): Promise<void> {
    // A folder that can't be read doesn't keep the person from the others.
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (files.length > MOST_WALKED_FILES) return
      const { name } = entry
      if (entry.isFile() && (all || isMarkdownPath(name)))
        files.push({ path: join(folder, name), rel: prefix + name, name })
      else if (entry.isDirectory() && level < DEEPEST_LEVEL && !isSkipped(name))
        await read(join(folder, name), `${prefix}${name}/`, level + 1)
    }
  }

  await read(root, '', 0)
  // The one file too many only tells that there are more.
  const shown = files.slice(0, MOST_WALKED_FILES).sort((a, b) => a.rel.localeCompare(b.rel))
  return { files: shown, truncated: files.length > shown.length }
}

const isSkipped = (folder: string) => QUICK_OPEN_SKIP_DIRS.has(folder) || isHiddenName(folder)
