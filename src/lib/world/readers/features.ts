/** A project's features as places. Git lists the files, so ignored ones never show. */
import { execFile } from 'node:child_process'
import { lstat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { isDeepStrictEqual, promisify } from 'node:util'
import type { WorldFeature, WorldFeatureSection } from '../../../types'
import { codeOf, demand, ifMissing } from '../../base/errors'
import { type Fields, recordOf } from '../../base/json/fields'
import {
  FEATURES_PREFIX,
  keyChain,
  LARGEST_STAGE_FILE,
  MOST_FEATURES,
  STAGE_FILES,
  validKey,
} from '../featureKeys'
import {
  canonicalFolder,
  folderIdentity,
  readOptionalContextFile,
  readWorldDirectory,
  strictText,
} from '../safeRead'
import { hasUnsafeCharacters } from '../text'

const MOST_FILES = 180
const MOST_FOLDERS = 2048
const MOST_CONTEXT_BYTES = 32_768

/** Keeps git from running anything that the person or the project has configured. */
const GIT_ENV = {
  PATH: '/usr/bin:/bin',
  HOME: '/nonexistent',
  GIT_CONFIG_NOSYSTEM: '1',
  GIT_CONFIG_GLOBAL: '/dev/null',
  GIT_OPTIONAL_LOCKS: '0',
  GIT_TERMINAL_PROMPT: '0',
  // Also to fetch objects that the project's repository lacks.
  GIT_ALLOW_PROTOCOL: '',
  LC_ALL: 'C',
}

export async function readWorldFeatures(folder: string) {
  demand(!/\p{Cc}/u.test(folder), 'The path holds control characters.')
  const root = await canonicalFolder(folder)
  const identity = await folderIdentity(root)
  const names = await listFeatureFiles(root)
  const flags = { omitted: !names, missing: false, unsafe: false, capped: !names }
  const leaveOut = (reason: keyof typeof flags) => Object.assign(flags, { omitted: true, [reason]: true })

  const present = new Map<string, string[]>()
  let eligible = 0
  for (const name of names ?? []) {
    const { dir: key, base: file } = posix.parse(name.slice(FEATURES_PREFIX.length))
    // Git lists an untracked repository as a folder.
    if (name.endsWith('/')) leaveOut('unsafe')
    else if (!name.startsWith(FEATURES_PREFIX) || !key || !STAGE_FILES.some(stage => stage === file))
      leaveOut('omitted')
    else if (!validKey(key)) leaveOut('unsafe')
    else if (++eligible > MOST_FILES) flags.capped = true
    else {
      const standing = await eligiblePath(root, name)
      if (standing === 'present') present.set(key, [...(present.get(key) ?? []), file])
      else leaveOut(standing)
    }
  }
  demand((await folderIdentity(root)) === identity, 'The project’s folder was replaced.')

  const keys = [...present.keys()].sort(inEnglish)
  const features = keys
    .slice(0, MOST_FEATURES)
    .map(
      (key): WorldFeature => ({ key, files: STAGE_FILES.filter(file => present.get(key)?.includes(file)) }),
    )
  return { features, ...flags, capped: flags.capped || keys.length > MOST_FEATURES }
}

/**
 * The texts of a place and of those around it. Listing the files before and after makes sure that the texts belong
 * together.
 */
export async function readWorldFeatureContext(folder: string, { selection }: Fields) {
  const { key, files } = recordOf(selection)
  demand(validKey(key), 'No feature is named.')
  const root = await canonicalFolder(folder)
  const identity = await folderIdentity(root)
  const chain = keyChain(key)
  const takeInventory = async () => {
    const { features, ...flags } = await readWorldFeatures(root)
    const listed = chain.map(link => features.find(feature => feature.key === link)?.files)
    return { listed, isIncomplete: Object.values(flags).includes(true) }
  }
  const before = await takeInventory()
  demand(files && isDeepStrictEqual(before.listed.at(-1), files), 'The feature has changed.')

  let room = MOST_CONTEXT_BYTES
  const readStage = async (
    feature: string,
    file: string,
  ): Promise<Pick<WorldFeatureSection, 'status' | 'text'>> => {
    if (room === 0) return { status: 'omitted' }
    const directory = FEATURES_PREFIX + feature
    if ((await eligiblePath(root, `${directory}/${file}`)) !== 'present') return { status: 'unavailable' }
    const limits = { root, maxBytes: LARGEST_STAGE_FILE }
    const text = await readOptionalContextFile(join(root, directory), file, limits).catch(() => null)
    if (text === null) return { status: 'unavailable' }
    if (Buffer.byteLength(text) > room) return { status: 'omitted' }
    room -= Buffer.byteLength(text)
    return { status: 'read', text }
  }
  const sections: WorldFeatureSection[] = []
  for (const [depth, feature] of chain.entries())
    for (const file of STAGE_FILES) {
      const isListed = before.listed[depth]?.includes(file)
      sections.push({
        feature,
        file,
        ...(isListed ? await readStage(feature, file) : { status: 'not-observed' }),
      })
    }

  const after = await takeInventory()
  demand(
    isDeepStrictEqual(after.listed, before.listed) && (await folderIdentity(root)) === identity,
    'The feature has changed.',
  )
  return { sections, incomplete: before.isIncomplete || after.isIncomplete }
}

/** Every folder, even without a stage file. Needs no git. */
export async function readWorldFeatureFolders(folder: string) {
  const root = await canonicalFolder(folder)
  const directory = join(root, 'nuvro/features')
  const folders: string[] = []
  let incomplete = false
  for (const entry of (await readWorldDirectory(root, directory).catch(ifMissing)) ?? []) {
    const { name } = entry
    if (entry.isSymbolicLink()) incomplete = true
    else if (!entry.isDirectory() || name.startsWith('.')) continue
    else if (name.length > 128 || hasUnsafeCharacters(name) || (await isRepository(join(directory, name))))
      incomplete = true
    else folders.push(name)
  }
  return {
    folders: folders.sort(inEnglish).slice(0, MOST_FOLDERS),
    incomplete: incomplete || folders.length > MOST_FOLDERS,
  }
}

/** Null when there are too many to list. */
async function listFeatureFiles(root: string): Promise<Set<string> | null> {
  demand(
    (await git(root, ['rev-parse', '--show-toplevel'], 4096)) === `${root}\n`,
    'The project is no repository of its own.',
  )
  try {
    const listing = await git(
      root,
      ['ls-files', '--cached', '--others', '--exclude-standard', '-z', '--', `:(literal)${FEATURES_PREFIX}`],
      131_072,
    )
    demand(!listing || listing.endsWith('\0'), 'The listing is cut off.')
    return new Set(listing.split('\0').filter(Boolean))
  } catch (error) {
    if (codeOf(error) === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER') return null
    throw error
  }
}

async function git(root: string, args: string[], maxBuffer: number): Promise<string> {
  const options = {
    env: GIT_ENV,
    encoding: 'buffer',
    timeout: 5000,
    killSignal: 'SIGKILL',
    maxBuffer,
  } as const
  const { stdout } = await promisify(execFile)(
    '/usr/bin/git',
    ['-c', 'core.fsmonitor=false', '-C', root, ...args],
    options,
  )
  return strictText(stdout)
}

async function eligiblePath(root: string, relative: string): Promise<'present' | 'missing' | 'unsafe'> {
  try {
    let folder = root
    for (const part of relative.split('/').slice(0, -1)) {
      folder = join(folder, part)
      if (!(await lstat(folder)).isDirectory() || (await isRepository(folder))) return 'unsafe'
    }
    const file = await lstat(join(root, relative))
    return file.isFile() && file.nlink === 1 ? 'present' : 'unsafe'
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? 'missing' : 'unsafe'
  }
}

const isRepository = async (folder: string) => Boolean(await lstat(join(folder, '.git')).catch(ifMissing))

const inEnglish = (a: string, b: string) => a.localeCompare(b, 'en')
