/** Asks git itself which programs the settings and hooks of a folder's repositories name. */
import { resolve } from 'node:path'
import { unique } from '../lists'
import { type GitSetting, hooksIn, isInRepository, NO_HOOKS, programsVersion } from './repositoryPrograms'
import { programsOf, type ReadFromGit, repositoriesIn } from './repositorySettings'

export interface Programs {
  names: string[]
  /** What keeps git from running them. */
  off: GitSetting[]
}

/** Answers what the folder's repositories would have git run. That takes several processes, unless nothing has changed. */
export function createProgramSearch(git: ReadFromGit): (root: string) => Promise<Programs> {
  const found = new Map<string, { version: string; programs: Programs }>()

  return async root => {
    if (!(await isInRepository(root))) return { names: [], off: [] }
    const version = await programsVersion(root)
    const known = found.get(root)
    if (version && known?.version === version) return known.programs

    let hasFailed = false
    const look: ReadFromGit = async (...question) => {
      const result = await git(...question)
      hasFailed ||= !result.ok
      return result
    }
    const repositories = await repositoriesIn(root, look)
    const settings = programsOf(repositories)
    const hooksOfEach = await Promise.all(repositories.map(repository => hooksOf(repository.root, look)))
    const hooks = hooksOfEach.flat()
    const off = [...[...settings.values()].flat(), ...(hooks.length > 0 ? [NO_HOOKS] : [])]
    const programs = { names: unique([...settings.keys(), ...hooks]), off }
    // The version says nothing of nested repositories.
    if (version && !hasFailed && repositories.length === 1) found.set(root, { version, programs })
    return programs
  }
}

async function hooksOf(root: string, git: ReadFromGit): Promise<string[]> {
  const gitFolder = await git(root, ['rev-parse', '--git-common-dir'])
  return gitFolder.ok ? hooksIn(resolve(root, gitFolder.stdout)) : []
}
