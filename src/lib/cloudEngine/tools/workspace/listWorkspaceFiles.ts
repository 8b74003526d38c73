import { join, posix, resolve } from 'node:path'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { workspaceExcludeGlobs } from './exclusions'
import { type RunRipgrep, ripgrepFiles } from './ripgrep'
import { MOST_ENTRIES } from './walkWorkspace'
import { inWorkspaceOrder } from './workspaceOrder'

export interface FileIndexOptions {
  /** False for only the files whose extension is one of `exts` (lower case, with the dot). */
  all?: boolean
  exts?: ReadonlySet<string>
  max?: number
  maxDepth?: number
  skipDirs?: ReadonlySet<string>
  /** When given, all other hidden folders are left out. */
  keepHiddenDirs?: ReadonlySet<string>
}

export function createFileIndex({ home, runRipgrep }: { home: string; runRipgrep: RunRipgrep }) {
  /** The fast way to the files of a folder, for opening one by name. Null when the caller has to walk by itself. */
  return async function listWorkspaceFiles(folder: string, options: FileIndexOptions = {}) {
    const { all = true, exts, max = MOST_ENTRIES, maxDepth = 10, skipDirs = [], keepHiddenDirs } = options
    const root = resolve(folder)
    // Ripgrep would enter the protected folders, and a Mac would ask the person about each.
    if (pathIsUnder(resolve(home), root)) return null

    const listed = await ripgrepFiles(runRipgrep, root, [
      '--no-ignore-parent',
      ...['--max-depth', String(maxDepth + 1)],
      ...workspaceExcludeGlobs(),
      ...[...skipDirs].flatMap(name => ['--glob', `!${name}/`]),
    ])
    const isKept = (name: string) => !keepHiddenDirs || !name.startsWith('.') || keepHiddenDirs.has(name)
    const wanted = (listed ?? []).filter(
      path =>
        path.split('/').slice(0, -1).every(isKept) && (all || exts?.has(posix.extname(path).toLowerCase())),
    )
    // An unexpected ignore rule is likelier than an empty project.
    if (wanted.length === 0) return null

    const files = inWorkspaceOrder(wanted)
      .slice(0, max)
      .map(rel => ({ path: join(root, rel), rel, name: posix.basename(rel) }))
    return { files, truncated: wanted.length > max }
  }
}
