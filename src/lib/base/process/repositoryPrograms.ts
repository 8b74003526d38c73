/**
 * The programs that a repository's own settings have git run: monitors, filters, hooks and more. Whoever made the folder
 * chose them, and many run when somebody only looks. Git can't leave a repository's settings out, so each one is
 * replaced by a harmless value for the time of a command.
 */
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathExistsAsync, readTextOrEmpty, realPathOf } from '../files/fileProbes'
import { fileVersion } from '../files/fileVersion'
import { pathIsUnder } from '../files/pathIsUnder'

export type GitSetting = readonly [name: string, value: string]

export const NO_HOOKS: GitSetting = ['core.hooksPath', '/dev/null']

interface ProgramSetting {
  names: RegExp
  /** What has git do without the program: another value, or other settings where git heeds the first value and not the last. */
  instead: string | GitSetting[]
  /** Values that name no program, or one that is known for its good. */
  harmless?: RegExp
}

const SWITCH = /^(true|false|yes|no|on|off|\d*)$/i
const LARGE_FILES = /^git-lfs (clean -- %f|smudge( --skip)? -- %f|filter-process( --skip)?)$/

const PROGRAM_SETTINGS: ProgramSetting[] = [
  { names: /^core\.fsmonitor$/, instead: 'false', harmless: SWITCH },
  { names: /^core\.hookspath$/, instead: '/dev/null' },
  { names: /^hook\..+\.command$/, instead: 'true' },
  { names: /^filter\..+\.(clean|smudge|process)$/, instead: '', harmless: LARGE_FILES },
  { names: /^diff\.(external|.+\.command)$/, instead: 'true' },
  { names: /^(diff\..+\.textconv|interactive\.difffilter|core\.pager)$/, instead: 'cat' },
  { names: /^pager\./, instead: 'false', harmless: SWITCH },
  { names: /^merge\..+\.driver$/, instead: 'false' },
  { names: /^gpg\.(.+\.)?(program|defaultkeycommand)$/, instead: 'false', harmless: /^gpg2?$/ },
  { names: /^(core|sequence)\.editor$/, instead: 'true' },
  { names: /^core\.sshcommand$/, instead: 'ssh' },
  { names: /^core\.gitproxy$/, instead: [['protocol.git.allow', 'never']] },
  { names: /^core\.(askpass|alternaterefscommand)$/, instead: '' },
  { names: /^credential\.(.+\.)?helper$/, instead: '', harmless: /^[\w-]*$/ },
  {
    names: /^remote\..+\.(uploadpack|receivepack)$/,
    instead: [
      ['protocol.file.allow', 'never'],
      ['protocol.ssh.allow', 'never'],
    ],
  },
  // With a slash in its name, the helper that git starts for the remote lies in the folder itself.
  { names: /^remote\..+\.vcs$/, instead: 'none', harmless: /^[\w+-]+$/ },
  // Git would write what a server sends into any file that the settings name, such as one that every shell runs.
  { names: /^http\.(.+\.)?savecookies$/, instead: 'false' },
  { names: /^submodule\..+\.update$/, instead: 'none', harmless: /^[a-z]*$/ },
  { names: /^trailer\..+\.(command|cmd)$/, instead: 'true' },
  { names: /^(mergetool|difftool|man|browser)\..+\.(cmd|path)$/, instead: 'false' },
  { names: /^(merge|diff)\.(gui)?tool$/, instead: 'none', harmless: /^[\w-]*$/ },
  // Git starts another git in any repository that lies where a submodule once was, with the programs that it names.
  { names: /^diff\.submodule$/, instead: 'log', harmless: /^(short|log)$/ },
  { names: /^tar\..+\.command$/, instead: 'cat' },
  // After a commit or a fetch, git's tidying up runs every program that is named here.
  { names: /^gc\.recentobjectshook$/, instead: [['maintenance.auto', 'false']] },
  // The program for large files, which people set up for all repositories, has programs of its own. One may encrypt: without
  // it, nothing is stored.
  { names: /^lfs\.extension\..+\.(clean|smudge)$/, instead: 'false' },
  { names: /^lfs\.customtransfer\..+\.path$/, instead: 'false' },
  { names: /^alias\./, instead: 'version', harmless: /^[^!]*$/ },
  { names: /^protocol\.(ext\.)?allow$/, instead: [['protocol.ext.allow', 'never']], harmless: /^never$/ },
]

/** What replaces the programs among these settings, by the setting that names each. */
export function replacedPrograms(settings: readonly GitSetting[]): Map<string, readonly GitSetting[]> {
  const replaced = new Map<string, readonly GitSetting[]>()
  for (const [name, value] of settings) {
    // To a pattern, some characters in a name would end its line.
    const inOneLine = name.replace(/\s/g, ' ')
    const program = PROGRAM_SETTINGS.find(({ names }) => names.test(inOneLine))
    if (!program || program.harmless?.test(value)) continue
    demandText(name)
    const { instead } = program
    replaced.set(name, typeof instead === 'string' ? [[name, instead]] : instead)
  }
  return replaced
}

/** A name with bytes that are no text can't be given back to git: what it stands for would be overlooked. */
export function demandText(name: string): void {
  if (name.includes('\uFFFD')) throw new Error(`Git uses a name here that is no text: ${name}`)
}

/**
 * Without its program, a filter that is required fails the command. Whoever only looks can do without it, but it may be
 * what keeps secrets from being committed in clear.
 */
export const withoutRequiredFilters = (replaced: Iterable<string>): GitSetting[] =>
  [...replaced].flatMap(name => {
    const [, own] = /^(filter\..+)\.\w+$/s.exec(name) ?? []
    const filter = name.startsWith('lfs.extension.') ? 'filter.lfs' : own
    return filter ? [[`${filter}.required`, 'false'] as const] : []
  })

/** As variables, which the programs that git or an engine starts inherit. Those that are set already stay. */
export function gitSettingsEnv(settings: readonly GitSetting[], env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (settings.length === 0) return {}
  const first = Number(env.GIT_CONFIG_COUNT) || 0
  const variables = settings.flatMap(([name, value], at) => [
    [`GIT_CONFIG_KEY_${first + at}`, name],
    [`GIT_CONFIG_VALUE_${first + at}`, value],
  ])
  return { ...Object.fromEntries(variables), GIT_CONFIG_COUNT: String(first + settings.length) }
}

/**
 * Whether git would find a repository from here that somebody else may have made: from the home folder up, it is the
 * person's own. Asking git itself makes a Mac without it offer to install it.
 */
export async function isInRepository(folder: string): Promise<boolean> {
  // Git, too, looks above the real folder and not above a link to it.
  const [path, home] = await Promise.all([realPathOf(folder), realPathOf(homedir())])
  // A bare repository has its files in the folder itself.
  if ((await pathExistsAsync(join(path, '.git'))) || (await pathExistsAsync(join(path, 'HEAD')))) return true
  const above = dirname(path)
  return above !== path && !pathIsUnder(home, above) && isInRepository(above)
}

/**
 * Changes whenever git might run other programs in the folder, whichever of the repositories above it counts. Null where a
 * few files can't tell, since the settings lie elsewhere.
 */
export async function programsVersion(folder: string): Promise<string | null> {
  const path = await realPathOf(folder)
  const git = join(path, '.git')
  const [settings = '', ofWorktree = ''] = await Promise.all(
    ['config', 'config.worktree'].map(name => readTextOrEmpty(join(git, name))),
  )
  const isElsewhere = settings === '' && (await pathExistsAsync(git))
  if (
    isElsewhere ||
    /\[\s*include/i.test(settings + ofWorktree) ||
    (await pathExistsAsync(join(path, 'HEAD')))
  )
    return null
  const above = dirname(path) === path ? '' : await programsVersion(dirname(path))
  if (above === null) return null
  return (
    JSON.stringify([settings, ofWorktree, ...['index', 'hooks'].map(name => fileVersion(join(git, name)))]) +
    above
  )
}

/** The hooks below the repository's own folder, by their names. */
export async function hooksIn(gitFolder: string): Promise<string[]> {
  const files = await readdir(join(gitFolder, 'hooks')).catch(() => [])
  return files.filter(name => /^[a-z-]+$/.test(name)).sort()
}
