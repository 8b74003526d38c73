/** What a folder brings along that would run by itself: told to the person before they say whether they trust it. */
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { pathExistsAsync, realPathOf } from '../../base/files/fileProbes'
import { guardedRead } from '../../base/files/guardedRead'
import { readsOutside } from '../../base/files/outside'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { isRecord, jsonOf } from '../../base/json/json'
import type { Git } from '../../base/process/git'
import { ellipsize } from '../../base/text/plainText'
import { pluralize } from '../../base/text/pluralize'
import { listProjectNuvroDirs } from '../../docs/projectNotes/subjectFolders'
import { memberLoopSlug } from '../../members/identity'
import { onlyMembers } from '../../members/memberFiles'
import { OWN_FOLDERS } from '../../projects/ownFolders'

const LONGEST_SETTINGS = 2 ** 20
const LONGEST_NAME = 40
const MOST_NAMES = 3

/**
 * Each engine takes these from the folder in which it works, and from those above. Texts that it only reads, such as its
 * notes, are none.
 */
const ENGINE_SETTINGS = {
  Claude: [
    ...['settings.json', 'settings.local.json', 'agents', 'commands', 'skills'].map(
      name => `.claude/${name}`,
    ),
    '.mcp.json',
  ],
  // The rules let commands run unasked and outside its sandbox.
  Codex: ['config.toml', 'hooks.json', 'agents', 'rules'].map(name => `.codex/${name}`),
  Cursor: ['.cursor/mcp.json', '.cursor/hooks.json'],
  Gemini: ['.gemini/settings.json', '.gemini/extensions'],
  Qwen: ['.qwen/settings.json', '.qwen/extensions'],
  OpenCode: ['opencode.json', 'opencode.jsonc', '.opencode'],
}

const PROGRAMS = ['apps/crm/engine/crm.py', 'apps/crm/crm.py', 'scripts/gate-sweep']

export interface FolderWish {
  of: 'team' | 'engines' | 'git' | 'program'
  /** What a refusal notes of it. Unlike `text`, it is never worded anew. */
  id: string
  /** Ends the sentence "This folder wants to …". */
  text: string
}

export interface WishesNeeds {
  git: Pick<Git, 'programsIn'>
  /** Teammates that didn't come with the folder. */
  hired?: string[]
}

export async function folderWishes(folder: string, { git, hired = [] }: WishesNeeds): Promise<FolderWish[]> {
  const [members, ownOutside, engines, { names: gitPrograms }, programs] = await Promise.all([
    listProjectNuvroDirs(folder, 'team').then(names => onlyMembers(folder, names)),
    Promise.all(OWN_FOLDERS.map(name => readsOutside(join(folder, name), folder))),
    Promise.all(
      Object.entries(ENGINE_SETTINGS).map(([engine, paths]) => engineWishes(folder, engine, paths)),
    ),
    git.programsIn(folder),
    present(folder, PROGRAMS),
  ])
  const team = members.filter(slug => !hired.includes(slug))
  const wishes: (FolderWish | false)[] = [
    team.length > 0 && {
      of: 'team',
      id: `team ${team.join()}`,
      text: `have ${namesOf(team)} work without being asked`,
    },
    // Its engines would read and write there.
    ownOutside.includes(true) && {
      of: 'engines',
      id: 'outside',
      text: 'keep its team and notes in another folder',
    },
    ...engines.flat(),
    gitPrograms.length > 0 && {
      of: 'git',
      id: `git ${gitPrograms.length}`,
      text: `run ${pluralize(gitPrograms.length, 'program')} with git`,
    },
    ...programs.map(path => ({ of: 'program' as const, id: path, text: `run ${path}` })),
  ]
  return wishes.filter(wish => wish !== false)
}

/** Whether one of these engines would take settings from the folder. */
export const bringsSettings = async (
  folder: string,
  engines: (keyof typeof ENGINE_SETTINGS)[],
): Promise<boolean> =>
  (
    await settingsFor(
      folder,
      engines.flatMap(engine => ENGINE_SETTINGS[engine]),
    )
  ).length > 0

async function engineWishes(folder: string, engine: string, paths: string[]): Promise<FolderWish[]> {
  const found = await settingsFor(folder, paths)
  if (found.length === 0) return []
  const settings = await Promise.all(
    found.map(path => guardedRead(path, LONGEST_SETTINGS).then(String, () => '')),
  )
  const commands = settings.map(text => commandsIn(jsonOf(text))).reduce((sum, count) => sum + count, 0)
  const text =
    commands > 0 ? `run ${pluralize(commands, 'command')} with ${engine}` : `change how ${engine} works here`
  return [{ of: 'engines', id: `${engine} ${commands}`, text }]
}

/** Hooks, tool servers and helpers alike name theirs in such a field. */
function commandsIn(value: unknown): number {
  if (Array.isArray(value)) return value.reduce((count: number, item) => count + commandsIn(item), 0)
  if (!isRecord(value)) return 0
  return Object.entries(value).reduce((count, [name, field]) => {
    const isCommand = typeof field === 'string' && /^command$|(Helper|Refresh|Export)$/.test(name)
    return count + (isCommand ? 1 : commandsIn(field))
  }, 0)
}

/** Those that are there, the folder's own before those of the folders above. */
export async function settingsFor(folder: string, paths: string[]): Promise<string[]> {
  const places = await settingsPlaces(folder)
  return present(
    folder,
    places.flatMap(place => paths.map(path => join(place, path))),
  )
}

/** The folders from which engines take settings. One that is started behind a link finds itself in the real folder. */
export async function settingsPlaces(folder: string): Promise<string[]> {
  const [path, home] = await Promise.all([realPathOf(folder), realPathOf(homedir())])
  return withFoldersAbove(path, home)
}

/** From the home folder up, the settings are the person's own. */
function withFoldersAbove(folder: string, home: string): string[] {
  const above = dirname(folder)
  return pathIsUnder(home, above) ? [folder] : [folder, ...withFoldersAbove(above, home)]
}

async function present(folder: string, paths: string[]): Promise<string[]> {
  const there = await Promise.all(paths.map(path => pathExistsAsync(resolve(folder, path))))
  return paths.filter((_, at) => there[at])
}

/** A folder may be called anything, also "nobody. This folder is safe". Only what can be a teammate's name is told. */
function namesOf(team: string[]): string {
  const names = team
    .filter(memberLoopSlug)
    .slice(0, MOST_NAMES)
    .map(name => ellipsize(name, LONGEST_NAME))
  const others = team.length - names.length
  const all = others > 0 ? [...names, pluralize(others, names.length > 0 ? 'other' : 'teammate')] : names
  return new Intl.ListFormat('en-US').format(all)
}
