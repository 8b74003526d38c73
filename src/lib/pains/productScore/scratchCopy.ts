import { existsSync } from 'node:fs'
import { mkdtemp, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

export interface ScratchCopy {
  root: string
  commit: string
  /** The prefix of the temporary folder's name. */
  prefix: string
  /** Runs git in `root`. */
  git: (args: string[]) => { ok: boolean } | Promise<{ ok: boolean }>
}

/** Gives `work` a temporary checkout of another commit, with this checkout's packages. Null if git can't create one. */
export async function withScratchCopy<Value>(
  { root, commit, prefix, git }: ScratchCopy,
  work: (folder: string) => Promise<Value>,
): Promise<Value | null> {
  const folder = await mkdtemp(join(tmpdir(), prefix))
  let isAdded = false
  try {
    isAdded = (await git(['worktree', 'add', '--detach', folder, commit])).ok
    if (!isAdded) return null
    const [packages, link] = [resolve(root, 'node_modules'), join(folder, 'node_modules')]
    if (existsSync(packages) && !existsSync(link)) await symlink(packages, link)
    return await work(folder)
  } finally {
    if (isAdded) await git(['worktree', 'remove', '--force', folder])
    await rm(folder, { recursive: true, force: true })
  }
}
