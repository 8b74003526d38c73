/** What isn't a workspace's own: generated trees, and other repositories that lie in it. */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, posix, resolve } from 'node:path'
import { isRecent } from '../../../base/durations'

export const IGNORED_WORKSPACE_NAMES = new Set([
  '.git',
  'node_modules',
  'dist',
  'build',
  'out',
  'coverage',
  '.next',
  '.agent-worktrees',
  '.app-driver',
  '.DS_Store',
  '__pycache__',
  '.turbo',
])

const EXCLUDED_REPOS_TTL_MS = 120_000
const MOST_ROOTS = 32
const FOLDERS_AT_ONCE = 8

/** Keeps ripgrep from even entering these folders. */
export const workspaceExcludeGlobs = (repos: readonly string[] = []): string[] =>
  [
    ...[...IGNORED_WORKSPACE_NAMES].flatMap(name => [`!${name}`, `!${name}/**`, `!**/${name}/**`]),
    ...repos.map(repo => repo.replace(/[\\*?{}[\]]/g, '\\$&')).flatMap(repo => [`!/${repo}`, `!/${repo}/**`]),
  ].flatMap(glob => ['--glob', glob])

export function createRepoDiscovery(now = Date.now) {
  const excludedReposCache = new Map<string, { repos: Promise<string[]>; foundAt: number }>()

  /** The nested repositories, by relative path. Never fails. */
  return function discoverExcludedRepos(workDir: string): Promise<string[]> {
    for (const [root, { foundAt }] of excludedReposCache)
      if (!isRecent(foundAt, EXCLUDED_REPOS_TTL_MS, now())) excludedReposCache.delete(root)
    const root = resolve(workDir)
    const known = excludedReposCache.get(root)
    if (known) return known.repos

    const [oldest = ''] = excludedReposCache.keys()
    if (excludedReposCache.size >= MOST_ROOTS) excludedReposCache.delete(oldest)
    const repos = findRepos(root)
    excludedReposCache.set(root, { repos, foundAt: now() })
    return repos
  }
}

/** A folder that can't be read has none. */
export const entriesOf = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => [])

export const isRepository = (entries: Dirent[]): boolean => entries.some(({ name }) => name === '.git')

async function findRepos(root: string): Promise<string[]> {
  const repos: string[] = []
  const waiting = ['']

  async function visit(folder: string): Promise<void> {
    const entries = await entriesOf(join(root, folder))
    if (folder && isRepository(entries)) return void repos.push(folder)
    for (const entry of entries)
      if (entry.isDirectory() && !IGNORED_WORKSPACE_NAMES.has(entry.name))
        waiting.push(posix.join(folder, entry.name))
  }

  while (waiting.length > 0) await Promise.all(waiting.splice(0, FOLDERS_AT_ONCE).map(visit))
  return repos
}
