import { readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { readTextOrEmpty } from '../../base/files/fileProbes'

export interface WorktreeEntry {
  path: string
  /** Null when it is detached. */
  branch: string | null
  head: string | null
}

/** Reads `git worktree list --porcelain`, whose first entry is the primary checkout. With `-z`, lines end in NUL. */
export function parseWorktreeList(text: string, lineEnd = '\n'): WorktreeEntry[] {
  return text.split(lineEnd + lineEnd).flatMap(block => {
    const lines = block.split(lineEnd)
    const field = (key: string) => lines.find(line => line.startsWith(`${key} `))?.slice(key.length + 1)
    const path = field('worktree')
    return path ? [{ path, branch: branchName(field('branch')), head: field('HEAD') ?? null }] : []
  })
}

/** In the middle of a rebase a worktree is detached, yet its branch is checked out there. */
export async function rebaseHeldBranch(worktreePath: string): Promise<string | null> {
  const gitFolder = await gitFolderOf(worktreePath)
  if (!gitFolder) return null
  for (const kind of ['rebase-merge', 'rebase-apply']) {
    const branch = branchName(await textIn(join(gitFolder, kind, 'head-name')))
    if (branch) return branch
  }
  return null
}

/** Git locks a worktree while it adds it, and writes the index when the last file is there. */
export async function isHalfCheckedOut(worktreePath: string): Promise<boolean> {
  const names = await gitFilesOf(worktreePath)
  return names.includes('locked') && !names.includes('index')
}

export const isCheckedOut = async (worktreePath: string): Promise<boolean> =>
  (await gitFilesOf(worktreePath)).includes('index')

async function gitFilesOf(worktreePath: string): Promise<string[]> {
  const gitFolder = await gitFolderOf(worktreePath)
  return gitFolder ? readdir(gitFolder).catch(() => []) : []
}

/** As a linked worktree's `.git` file names it; undefined for any other. */
export async function gitFolderOf(worktreePath: string): Promise<string | undefined> {
  const named = /^gitdir:\s*(.+)$/m.exec(await textIn(join(worktreePath, '.git')))?.[1]
  return named && resolve(worktreePath, named)
}

const branchName = (ref = '') => /^refs\/heads\/(.+)$/.exec(ref)?.[1] ?? null

/** Empty when it can't be read. */
const textIn = async (path: string) => (await readTextOrEmpty(path)).trim()
