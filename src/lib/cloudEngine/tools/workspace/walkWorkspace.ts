import type { Dirent } from 'node:fs'
import { join, posix } from 'node:path'
import { entriesOf, IGNORED_WORKSPACE_NAMES, isRepository, workspaceExcludeGlobs } from './exclusions'
import { type RunRipgrep, ripgrepFiles } from './ripgrep'
import { inWorkspaceOrder } from './workspaceOrder'
import { relWorkspacePath } from './workspacePaths'

export const MOST_ENTRIES = 20_000

const LIKELY_SOURCE = new Set(['src', 'lib', 'app', 'components', 'scripts', 'test', 'tests'])

/** A project folder, and how much of it one call wants to see. */
export interface WorkspaceView {
  root: string
  includeIgnored: boolean
  includeHidden: boolean
  runRipgrep: RunRipgrep
}

/** Relative paths, each list in workspace order. */
export interface Inventory {
  files: string[]
  dirs: string[]
  truncated: boolean
}

/** What is visible in a folder of the workspace, down to `maxDepth` levels. Links are left out. */
export async function walkWorkspace(
  view: WorkspaceView,
  folder: string,
  maxDepth: number,
  maxEntries = MOST_ENTRIES,
): Promise<Inventory> {
  const { root, includeIgnored } = view
  const found: Inventory = { files: [], dirs: [], truncated: false }
  const repos: string[] = []

  async function visit(parent: string, entries: Dirent[], depth: number): Promise<void> {
    for (const entry of likeliestFirst(entries)) {
      found.truncated ||= found.files.length + found.dirs.length >= maxEntries
      if (found.truncated) return
      if (!isNameVisible(entry.name, view)) continue
      const path = posix.join(parent, entry.name)
      if (entry.isFile()) found.files.push(path)
      if (!entry.isDirectory()) continue

      const inside = await entriesOf(join(root, path))
      if (!includeIgnored && isRepository(inside)) {
        repos.push(path)
        continue
      }
      found.dirs.push(path)
      if (depth < maxDepth) await visit(path, inside, depth + 1)
    }
  }

  const start = relWorkspacePath(root, folder)
  if (!(await isReachable(start, view))) return found
  await visit(start, await entriesOf(folder), 1)

  const listed = includeIgnored
    ? null
    : await ripgrepFiles(view.runRipgrep, root, workspaceExcludeGlobs(repos))
  const unignored = listed && withParents(listed)
  const shown = (paths: string[]) => inWorkspaceOrder(paths.filter(path => unignored?.has(path) ?? true))
  return { files: shown(found.files), dirs: shown(found.dirs), truncated: found.truncated }
}

const isNameVisible = (name: string, { includeIgnored, includeHidden }: WorkspaceView): boolean =>
  IGNORED_WORKSPACE_NAMES.has(name) ? includeIgnored : includeHidden || !name.startsWith('.')

/** Nothing is visible in a folder that a walk from the top wouldn't get to. */
async function isReachable(path: string, view: WorkspaceView): Promise<boolean> {
  let folder = view.root
  for (const name of path.split('/').filter(Boolean)) {
    folder = join(folder, name)
    if (!isNameVisible(name, view)) return false
    if (!view.includeIgnored && isRepository(await entriesOf(folder))) return false
  }
  return true
}

function likeliestFirst(entries: Dirent[]): Dirent[] {
  const isLikely = (entry: Dirent) => Number(entry.isDirectory() && LIKELY_SOURCE.has(entry.name))
  return inWorkspaceOrder(entries, ({ name }) => name).sort((a, b) => isLikely(b) - isLikely(a))
}

function withParents(files: string[]): Set<string> {
  const paths = new Set(['.'])
  for (const file of files)
    for (let path = file; !paths.has(path); path = posix.dirname(path)) paths.add(path)
  return paths
}
