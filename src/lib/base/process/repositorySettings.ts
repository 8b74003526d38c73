/**
 * Reads the settings that a repository brings along, without running a program that they name: also those that only
 * hold on another branch or in another worktree, which a checkout would wake.
 */
import { dirname, join, resolve } from 'node:path'
import { pathExistsAsync, realPathOf } from '../files/fileProbes'
import { demandText, type GitSetting, replacedPrograms } from './repositoryPrograms'

/** `settings` hold for this run. */
export type ReadFromGit = (
  root: string,
  args: readonly string[],
  settings?: readonly GitSetting[],
) => Promise<{ ok: boolean; stdout: string }>

export interface Repository {
  root: string
  /** What stands in for the programs that its settings name, by the setting that names each. */
  programs: Map<string, readonly GitSetting[]>
}

async function settingsOf(root: string, git: ReadFromGit): Promise<GitSetting[]> {
  const { stdout } = await git(root, ['config', '--list', '--show-scope', '--show-origin', '-z'])
  const own = listedSettings(stdout).filter(({ scope }) => ['local', 'worktree'].includes(scope))
  const settings = own.map(({ setting }) => setting)
  if (!settings.some(isConditional)) return settings

  const top = (await git(root, ['rev-parse', '--show-toplevel'])).stdout || root
  const read = new Set<string>()
  async function included(file: string, [, path]: GitSetting): Promise<GitSetting[]> {
    demandText(path)
    const next = resolve(dirname(file), /^[~%]/.test(path) ? await spelledOut(path) : path)
    if (read.has(next)) return []
    read.add(next)
    const { stdout } = await git(root, ['config', '--file', next, '--list', '-z'])
    const found = stdout.split('\0').filter(Boolean).map(settingIn)
    const further = found.filter(setting => isConditional(setting) || setting[0] === 'include.path')
    return [...found, ...(await Promise.all(further.map(setting => included(next, setting)))).flat()]
  }
  /** Only git knows where a path such as "~ada/more" or "%(prefix)/more" leads. */
  async function spelledOut(path: string): Promise<string> {
    const { stdout } = await git(root, [
      '-c',
      `include.name=${path}`,
      'config',
      '--type=path',
      '-z',
      'include.name',
    ])
    return stdout.replace('\0', '')
  }
  const conditional = own.filter(({ setting }) => isConditional(setting))
  const others = conditional.map(({ file, setting }) => included(resolve(top, file), setting))
  return [...settings, ...(await Promise.all(others)).flat()]
}

/**
 * The folder's repository and those inside of it, such as submodules. Git looks into them too, with the programs that they
 * name.
 */
export async function repositoriesIn(
  folder: string,
  git: ReadFromGit,
  known = new Set<string>(),
): Promise<Repository[]> {
  // Git names paths as seen from the real folder, not from a link to it.
  const root = await realPathOf(folder)
  if (known.has(root)) return []
  known.add(root)
  const repository = await repositoryAt(root, git)
  const list = ['-c', 'core.fsmonitor=false', 'ls-files', '--stage', '-z', '--', ':/']
  // Git may have to fetch a part of the list, with the programs that are named for that.
  const { stdout } = await git(root, list, [...repository.programs.values()].flat())
  const links = stdout.split('\0').filter(entry => entry.startsWith('160000 '))
  const nested = links.map(async link => {
    demandText(link)
    const path = resolve(root, link.slice(link.indexOf('\t') + 1))
    return (await pathExistsAsync(join(path, '.git'))) ? repositoriesIn(path, git, known) : []
  })
  return [repository, ...(await Promise.all(nested)).flat()]
}

export const repositoryAt = async (root: string, git: ReadFromGit): Promise<Repository> => ({
  root,
  programs: replacedPrograms(await settingsOf(root, git)),
})

export const programsOf = (repositories: readonly Repository[]): Repository['programs'] =>
  new Map(repositories.flatMap(({ programs }) => [...programs]))

const isConditional = ([name]: GitSetting) => /^includeif\..*\.path$/s.test(name)

function listedSettings(output: string) {
  const fields = output.split('\0')
  return Array.from({ length: Math.floor(fields.length / 3) }, (_, at) => {
    const [scope = '', origin = '', setting = ''] = fields.slice(at * 3, at * 3 + 3)
    return { scope, file: origin.replace(/^file:/, ''), setting: settingIn(setting) }
  })
}

function settingIn(field: string): GitSetting {
  const [name = '', ...value] = field.split('\n')
  return [name, value.join('\n')]
}
