/** Policies that are kept out of version control, and so are missing from a worktree until they are copied in. */
import { lstat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { ifMissing, messageOf } from '../../base/errors'
import type { Git } from '../../base/process/git'
import { appendFile, mkdir, readFile, writeFileAtomic } from '../../projects/ownFiles'
import { projectPrefix } from './gitFacts'

const OPERATOR_STATE_FILES = ['.nuvro/state/alpha-scout-spending-policy.json']

/** A path as git has it: the project may lie deeper in its repository. */
export const isOperatorState = (path: string): boolean =>
  OPERATOR_STATE_FILES.some(file => `/${path}`.endsWith(`/${file}`))

/** Stops at the first failure: a worker must not start with a missing or stale policy. */
export async function syncOperatorStateFiles(
  git: Git,
  sourceRoot: string,
  projectPath: string,
): Promise<{ synced: string[]; error: string | null }> {
  const synced: string[] = []
  for (const file of OPERATOR_STATE_FILES) {
    try {
      const bytes = await readFile(join(sourceRoot, file)).catch(ifMissing)
      if (!bytes) continue
      await makeRealFolders(projectPath, dirname(file))
      await keepIgnored(git, projectPath, file)
      await writeFileAtomic(join(projectPath, file), bytes, { mode: 0o600, replaceLink: true })
      synced.push(file)
    } catch (error) {
      return { synced, error: `Cannot sync ${file}: ${messageOf(error)}` }
    }
  }
  return { synced, error: null }
}

/** An engine has worked here, and a link that it left must not lead the copy elsewhere. */
async function makeRealFolders(projectPath: string, relativeFolder: string): Promise<void> {
  let folder = projectPath
  for (const name of relativeFolder.split('/')) {
    folder = join(folder, name)
    const found = await lstat(folder).catch(ifMissing)
    if (!found) await mkdir(folder)
    else if (!found.isDirectory()) throw new Error(`unsafe policy directory: ${folder}`)
  }
}

/** A copy that git sees would pass for the member's work, and be committed and pushed with it. */
async function keepIgnored(git: Git, projectPath: string, file: string): Promise<void> {
  if ((await git.runGit(projectPath, ['check-ignore', '--quiet', '--no-index', '--', file])).ok) return
  const list = resolve(
    projectPath,
    await git.gitOutput(projectPath, ['rev-parse', '--git-path', 'info/exclude']),
  )
  const rule = `\n/${await projectPrefix(git, projectPath)}${file}\n`
  if ((await readFile(list, 'utf8').catch(ifMissing))?.includes(rule)) return
  await mkdir(dirname(list), { recursive: true })
  await appendFile(list, rule)
}
