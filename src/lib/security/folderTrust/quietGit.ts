import type { Git } from '../../base/process/git'
import { gitSettingsEnv } from '../../base/process/repositoryPrograms'
import { NO_GIT_STATUS } from '../../engines/claude/foreignFolder'

/** What keeps git, whoever starts it in this folder, from running the programs that came with it. */
export async function quietGitEnv(
  git: Pick<Git, 'programsIn'>,
  folder: string,
  env: NodeJS.ProcessEnv,
): Promise<NodeJS.ProcessEnv> {
  const { off } = await git.programsIn(folder)
  return off.length > 0 ? { ...gitSettingsEnv(off, env), ...NO_GIT_STATUS } : {}
}
