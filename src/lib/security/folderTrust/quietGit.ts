import type { Git } from '../../base/process/git'
import { type GitSetting, gitSettingsEnv } from '../../base/process/repositoryPrograms'
import { NO_GIT_STATUS } from '../../engines/claude/foreignFolder'

/** Else a clone could hold plain files that git takes for a repository, settings and all, once somebody enters their folder. */
const NO_HIDDEN_REPOSITORIES: GitSetting = ['safe.bareRepository', 'explicit']

/** What keeps a repository's programs from running, as a text to compare. Empty where there are none. */
export const programsLeftOut = (gitEnv: NodeJS.ProcessEnv): string =>
  Object.keys(NO_GIT_STATUS).every(name => name in gitEnv) ? JSON.stringify(gitEnv) : ''

/** What keeps git, whoever starts it in this folder, from running the programs that came with it. */
export async function quietGitEnv(
  git: Pick<Git, 'programsIn'>,
  folder: string,
  env: NodeJS.ProcessEnv,
): Promise<NodeJS.ProcessEnv> {
  const { off } = await git.programsIn(folder)
  return { ...gitSettingsEnv([...off, NO_HIDDEN_REPOSITORIES], env), ...(off.length > 0 && NO_GIT_STATUS) }
}
