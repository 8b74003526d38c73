/**
 * Which paths a page may read, write or let a chat work in. Pages name files by text and may be under somebody else's
 * control, so a path counts only when it lies where the person has put the application to work: in a project, or in
 * what they picked themselves. Each path is judged twice, as it is written and as its links lead.
 */
import { stat } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { scratchFolder } from '../../application/dataFolder'
import { ifMissing } from '../../base/errors'
import { canonicalPath } from '../../base/files/canonicalPath'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { isOwnFileOf } from '../../projects/ownFolders'
import type { ApprovedPaths } from '../approvedPaths'
import type { FileAccessNeighbours } from './neighbours'
import { createSensitivePathTest, type SensitivePathOptions } from './sensitivePaths'

export interface FileAccessNeeds {
  home: string
  platform: NodeJS.Platform
  env: NodeJS.ProcessEnv
  approved: ApprovedPaths
  /** Looked up at every decision: some of them are made after this part. */
  neighbours: FileAccessNeighbours
}

export type FileAccess = ReturnType<typeof createFileAccess>

export function createFileAccess({ home, platform, env, approved, neighbours }: FileAccessNeeds) {
  const isSensitiveGenericFilePath = createSensitivePathTest({ home, platform })
  const scratch = scratchFolder(home)

  /** The folders in which the person works. */
  async function allowedFileRootsAsync(): Promise<string[]> {
    const paths = (await neighbours.projects.readProjectsAsync()).map(({ path }) => path)
    return [...paths, env.TARQUEN_CWD].filter(path => typeof path === 'string' && path !== '') as string[]
  }

  async function canonicalPathIsUnderAsync(path: string, folder: string): Promise<boolean> {
    const [child, parent] = await Promise.all([
      approved.canonicalExistingPathAsync(path),
      approved.canonicalRootPath(folder),
    ])
    return pathIsUnder(child, parent)
  }

  async function isUnderAny(path: string, folders: Iterable<string>): Promise<boolean> {
    for (const folder of folders) if (await canonicalPathIsUnderAsync(path, folder)) return true
    return false
  }

  async function isInWorkFolder(path: string, target: string, roots: string[]): Promise<boolean> {
    if (await isUnderAny(target, [...approved.sessionApprovedReadRoots, ...roots])) return true
    for (const root of roots) if (await isOwnFileOf(root, path)) return true
    return false
  }

  const isSensitive = (paths: string[], options?: SensitivePathOptions) =>
    paths.some(path => isSensitiveGenericFilePath(path, options))

  async function mayRead(path: string): Promise<boolean> {
    await approved.loadApprovedFilePathsAsync()
    const target = await canonicalPath(path)
    if (isSensitive([path, target], { allowReadOnlyAttachments: true })) return false
    if (await approved.isApprovedFileAsync(target)) return true
    const roots = await allowedFileRootsAsync()
    return (
      (await isInWorkFolder(path, target, roots)) ||
      neighbours.members.isOwnedMemberWorktreePath(target, roots)
    )
  }

  async function mayWrite(path: string): Promise<boolean> {
    const target = await canonicalPath(path)
    if (isSensitive([path, target])) return false
    await approved.loadApprovedFilePathsAsync()
    // A document that the person opened saves itself, also where its folder isn't theirs to give.
    if (neighbours.docs.isMarkdownPath(target) && (await approved.isApprovedFileAsync(target))) return true
    return isInWorkFolder(path, target, await allowedFileRootsAsync())
  }

  /** Names only. The folders above a project count too, so that the person can go up from it; the disk's root doesn't. */
  async function mayList(path: string): Promise<boolean> {
    await approved.loadApprovedFilePathsAsync()
    const target = await canonicalPath(path)
    const roots = await allowedFileRootsAsync()
    if ((await approved.isApprovedFileAsync(target)) || (await isInWorkFolder(path, target, roots)))
      return true
    // A link followed by ".." leads elsewhere than its letters say.
    const above = resolve(path)
    return (
      roots.some(root => resolve(root).startsWith(above + sep)) && target === (await canonicalPath(above))
    )
  }

  async function mayChatIn(path: string): Promise<boolean> {
    const folder = path.trim()
    const target = await canonicalPath(folder)
    if (isSensitive([folder, target]) || !(await isFolderOrMissing(target))) return false
    const project = await neighbours.projects.safeProjectPathAsync(folder)
    if (project) return !isSensitive([project, await canonicalPath(project)])
    if (pathIsUnder(target, await canonicalPath(scratch))) return true
    const roots = await allowedFileRootsAsync()
    return (
      (await isInWorkFolder(folder, target, roots)) ||
      neighbours.members.isOwnedMemberWorktreePath(target, roots)
    )
  }

  return {
    isPathReadableAsync: decision(mayRead),
    /** Covers renaming and deleting. */
    isPathWritableAsync: decision(mayWrite),
    isPathListableAsync: decision(mayList),
    isAuthorizedChatCwdAsync: decision(mayChatIn),
    isSensitiveGenericFilePath,
    allowedFileRootsAsync,

    canonicalPathIsUnderAsync: (path: string, folder: string): Promise<boolean> =>
      canonicalPathIsUnderAsync(path, folder).catch(() => false),

    /** Opens a folder that the person chose, for as long as the application runs. */
    async approveReadRoot(path: unknown): Promise<void> {
      if (typeof path !== 'string' || !path) return
      approved.sessionApprovedReadRoots.add(await approved.canonicalExistingPathAsync(path))
    },
  }
}

/** Whatever can't be found out counts as no. */
function decision(decide: (path: string) => Promise<boolean>) {
  return async (path: unknown): Promise<boolean> => {
    if (typeof path !== 'string' || !path.trim()) return false
    return decide(path).catch(() => false)
  }
}

const isFolderOrMissing = async (path: string): Promise<boolean> =>
  (await stat(path).catch(ifMissing))?.isDirectory() ?? true
