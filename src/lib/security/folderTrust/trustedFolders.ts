/**
 * The folders whose own programs, settings and switches may run, by their real path. The list lies in the data folder:
 * nothing that a folder brings along can put it there. The scripts that work in a project read the same list.
 */
import { readFileSync, realpathSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { scratchFolder, tarquenDir } from '../../application/dataFolder'
import { createFreshFlights } from '../../base/async/singleFlight'
import { canonicalPath } from '../../base/files/canonicalPath'
import { realPathOf } from '../../base/files/fileProbes'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { unique } from '../../base/lists'
import { launchAgentsFolder, readLaunchAgent } from '../../base/process/launchAgent'

interface KnownFolder {
  trusted?: true
  /** What the person has refused: the ids of the folder's wishes, or the question itself in older notes. */
  refused?: string
  /** Teammates that the application hired where there were none. They didn't come with the folder. */
  hired?: string[]
}

/** By real path. */
type KnownFolders = Record<string, KnownFolder | undefined>

const NO_LIST_YET: KnownFolders = {}
const listIn = (home: string) => join(tarquenDir(home), 'trusted-folders.json')

export interface TrustedFoldersNeeds {
  home: string
  queueFileOperation: QueueFileOperation
}

export function createTrustedFolders({ home, queueFileOperation }: TrustedFoldersNeeds) {
  const file = createJsonFile<KnownFolders>({
    file: listIn(home),
    empty: NO_LIST_YET,
    valueIn: foldersIn,
    queueFileOperation,
  })

  const orThoseBefore = async (folders: KnownFolders) =>
    folders === NO_LIST_YET ? foldersWithBackgroundWork(home) : folders

  /** Each member of a team asks about the project when the team is listed. */
  const shareReading = createFreshFlights<KnownFolder>()
  const read = (folder: string) => shareReading(folder, () => readNow(folder))

  async function readNow(folder: string): Promise<KnownFolder> {
    const path = await realPathOf(folder)
    const [own, scratch] = await Promise.all([tarquenDir(home), scratchFolder(home)].map(realPathOf))
    if (pathIsUnder(path, own!) && !pathIsUnder(path, scratch!)) return { trusted: true }
    return (await orThoseBefore(await file.read()))[path] ?? {}
  }

  async function change(folder: string, changed: (known: KnownFolder) => KnownFolder): Promise<void> {
    const path = await realPathOf(folder)
    await file.change(async known => {
      const folders = await orThoseBefore(known)
      return { ...folders, [path]: { ...folders[path], ...changed(folders[path] ?? {}) } }
    })
  }

  return {
    /** What can't be read isn't trusted. */
    knownOf: (folder: string): Promise<KnownFolder> => read(folder).catch(() => ({})),
    isTrusted: (folder: string): Promise<boolean> => read(folder).then(isTrusted, () => false),

    /** For what the person does themselves: creating the folder, hiring there, switching something on, or saying yes. */
    trust: (folder: string) => change(folder, () => ({ trusted: true, refused: undefined })),
    refuse: (folder: string, wishes: string) => change(folder, () => ({ refused: wishes })),
    forgetRefusal: (folder: string) => change(folder, () => ({ refused: undefined })),
    /**
     * Nor is it known any more who was hired there: a stranger's team may have the same names. The folder may be gone: only
     * the links on the way to it tell where it was.
     */
    forgetTrust: async (folder: string) =>
      change(await canonicalPath(folder).catch(() => folder), () => ({
        trusted: undefined,
        refused: undefined,
        hired: undefined,
      })),
    noteHired: (folder: string, slugs: string[]) =>
      change(folder, ({ hired = [] }) => ({ hired: unique([...hired, ...slugs]) })),
  }
}

/** For callers that can't wait. */
export function isTrustedSync(home: string, folder: string): boolean {
  try {
    const known = foldersIn(jsonOf(readFileSync(listIn(home), 'utf8')))
    return known?.[realpathSync(folder)]?.trusted === true
  } catch {
    return false
  }
}

const isTrusted = ({ trusted }: KnownFolder) => trusted === true

/**
 * Teammates who kept working before there was a list go on with it: the person had confirmed that, and on a Mac a launch
 * agent tells of it.
 */
async function foldersWithBackgroundWork(home: string): Promise<KnownFolders> {
  const agents = launchAgentsFolder(home)
  const names = await readdir(agents).catch(() => [])
  const projects = names
    .filter(name => /\.(member-always-on|team-hub-loop)\./.test(name))
    .map(async name => (await readLaunchAgent(join(agents, name)))?.valueAfter('--project'))
  const paths = await Promise.all(unique(await Promise.all(projects)).map(realPathOf))
  return Object.fromEntries(paths.map(path => [path, { trusted: true }]))
}

function foldersIn(json: unknown): KnownFolders | undefined {
  if (!isRecord(json)) return undefined
  const folders = Object.entries(json).map(([path, stored]) => {
    const { trusted, refused, hired } = recordOf(stored)
    const names = listOf(hired).filter(name => typeof name === 'string')
    return [
      path,
      { trusted: trusted === true || undefined, refused: textOf(refused) || undefined, hired: names },
    ]
  })
  return Object.fromEntries(folders)
}
