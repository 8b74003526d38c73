/** Files that git ignores are never synced. */
import { cp } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { tellsOfMissingProgram } from '../../base/errors'
import { type Git, type GitResult, repositoryAround } from '../../base/process/git'
import { childPath, foldersOf } from './names'
import { inTemporaryFolder } from './transfer/batches'

const maxBytes = 256 * 2 ** 20
/** The status with which git itself refuses, after it has started. */
const REFUSED = 128
const IN_NO_REPOSITORY = /not a git repository \(or any/
/** A copied submodule names a repository that isn't there. Its folder then belongs to the one around it. */
const LEADS_NOWHERE = /not a git repository:/

/**
 * Adds a repository's ignored files, whole folders as one path, with their names composed: on a Mac, git composes the
 * accents that the disk may keep apart. False if the folder is in no repository. Fails if git can't run, as on a Mac whose
 * developer tools wait for an update: the private files among the ignored ones would be sent.
 */
export async function gitIgnoredInto(git: Git, dir: string, prefix: string, ignored: Set<string>) {
  const args = ['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z']
  const { ok, stdout, stderr, error } = await ask(git, dir, args)
  if (!ok && repositoryAround(dir)) {
    const why = tellsOfMissingProgram(error ?? '') ? 'it isn’t installed' : stderr || error
    throw new Error(
      `Nothing was synced, as git can’t tell which files it ignores. Sync again once it works: ${why}`,
    )
  }
  if (ok)
    for (const path of pathsIn(stdout)) ignored.add(childPath(prefix, path.replace(/\/$/, '')).normalize())
  return ok
}

/** The paths, which needn't exist, that the nearest repository around each would ignore. Their names are composed, too. */
export async function gitWouldIgnore(git: Git, root: string, repos: string[], paths: string[]) {
  const groups = new Map(repos.map(repo => [repo, new Set<string>()]))
  for (const path of paths) {
    const repo = foldersOf(path).find(folder => groups.has(folder)) ?? ''
    // The "./" keeps git from reading a leading colon as an instruction.
    const asked = `./${repo ? path.slice(repo.length + 1) : path}`
    groups.get(repo)?.add(asked).add(asked.normalize())
  }
  const ignored = new Set<string>()
  for (const [repo, group] of groups) {
    if (group.size === 0) continue
    const args = ['check-ignore', '-z', '--stdin']
    const { ok, stdout } = await ask(git, join(root, repo), args, `${[...group].join('\0')}\0`)
    if (ok)
      for (const path of pathsIn(stdout)) ignored.add(childPath(repo, path.slice('./'.length)).normalize())
  }
  return ignored
}

/**
 * Where git refuses to read a repository, such as a damaged one, an empty one takes its place: that is enough to heed the
 * .gitignore files.
 */
async function ask(git: Git, folder: string, args: string[], input?: string): Promise<GitResult> {
  const answer = await git.runGit(folder, args, { input, maxBytes })
  // Git says the same of a repository that has lost its HEAD, as after a power cut.
  const isInNone = IN_NO_REPOSITORY.test(answer.stderr) && !repositoryAround(folder)
  if (answer.status !== REFUSED || isInNone) return answer
  const above = LEADS_NOWHERE.test(answer.stderr) && repositoryAround(dirname(folder))
  const top = above || repositoryAround(folder) || folder
  return inTemporaryFolder(async empty => {
    await git.runGit(empty, ['init', '--bare', '--quiet'])
    await cp(join(top, '.git/info/exclude'), join(empty, 'info/exclude')).catch(() => {})
    return git.runGit(folder, args, { input, maxBytes, env: { GIT_DIR: empty, GIT_WORK_TREE: top } })
  })
}

const pathsIn = (output: string) => output.split('\0').filter(Boolean)
