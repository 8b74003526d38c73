/** Files that git ignores are never synced. */
import { join } from 'node:path'
import { type Git, liesInRepository } from '../../base/process/git'
import { childPath, foldersOf } from './names'

const maxBytes = 256 * 2 ** 20
const IN_NO_REPOSITORY = /not a git repository \(or any/
/** A copied submodule names a repository that isn't there. The one around it then counts its files among its own. */
const LEADS_NOWHERE = /not a git repository/

/**
 * Adds a repository's ignored files, whole folders as one path, with their names composed: on a Mac, git composes the
 * accents that the disk may keep apart. False if the folder is in no repository. Fails if git does, as on a Mac whose
 * developer tools wait for an update: the private files among the ignored ones would be sent.
 */
export async function gitIgnoredInto(git: Git, dir: string, prefix: string, ignored: Set<string>) {
  const args = ['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z']
  const { ok, stdout, stderr, error } = await git.runGit(dir, args, { maxBytes })
  const isNone = (prefix ? LEADS_NOWHERE : IN_NO_REPOSITORY).test(stderr)
  if (!ok && !isNone && liesInRepository(dir))
    throw new Error(`Nothing was synced, as git can’t tell which files it ignores: ${stderr || error}`)
  if (ok)
    for (const path of pathsIn(stdout)) ignored.add(childPath(prefix, path.replace(/\/$/, '')).normalize())
  return ok
}

/** The paths, which needn't exist, that the nearest repository around each would ignore. */
export async function gitWouldIgnore(git: Git, root: string, repos: string[], paths: string[]) {
  const groups = new Map(repos.map(repo => [repo, [] as string[]]))
  for (const path of paths) {
    const repo = foldersOf(path).find(folder => groups.has(folder)) ?? ''
    // The "./" keeps git from reading a leading colon as an instruction.
    groups.get(repo)?.push(`./${repo ? path.slice(repo.length + 1) : path}`)
  }
  const ignored = new Set<string>()
  for (const [repo, group] of groups) {
    if (group.length === 0) continue
    const options = { input: `${group.join('\0')}\0`, maxBytes }
    const { ok, stdout } = await git.runGit(join(root, repo), ['check-ignore', '-z', '--stdin'], options)
    if (ok) for (const path of pathsIn(stdout)) ignored.add(childPath(repo, path.slice('./'.length)))
  }
  return ignored
}

const pathsIn = (output: string) => output.split('\0').filter(Boolean)
