import type { Git } from '../../base/process/git'
import { countCommits, symbolicRef } from './gitFacts'

/**
 * Moves the branch forward to the base: else a member whose work has landed would meet all that the others did since as
 * conflicts. A branch with work of its own stays as it is: its engine is told to merge.
 *
 * Answers how many commits of the base the branch still lacks.
 */
export async function catchUp(git: Git, path: string, branch: string, baseHead: string): Promise<number> {
  // In the middle of a rebase there is no branch to move.
  if ((await symbolicRef(git, path, 'HEAD')) !== branch) return 0
  // It moves whole or not at all, and never over a file that isn't committed.
  const onlyForward = ['--ff-only', '--no-autostash', '--no-overwrite-ignore']
  await git.runGit(path, ['merge', ...onlyForward, baseHead])
  return (await countCommits(git, path, `HEAD..${baseHead}`)) ?? 0
}
