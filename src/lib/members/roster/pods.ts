/**
 * The groups within a team: files in `nuvro/pods` that others write. No link is followed on the way to them, and a bad
 * file becomes a warning, so that those beside it still show.
 */
import { constants } from 'node:fs'
import { type FileHandle, lstat, open, readdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProjectPod, ProjectPodsSnapshot, ProjectPodWarning } from '../../../types'
import { codeOf } from '../../base/errors'
import { breakParentCycles, type PodTrouble, parsePod, verifierConflicts } from './podRecord'

const MAX_FILES = 500
const MAX_BYTES = 64 * 1024

const FOLDER_IS_LINK = { code: 'symlink_skipped', message: 'The pods folder is a link, so it was skipped.' }
const FOLDER_UNREADABLE = { code: 'unreadable', message: 'The pods folder could not be read.' }
const TOO_MANY = { code: 'too_many', message: `Only the first ${MAX_FILES} Pod files were read.` }
const FILE_IS_LINK = { code: 'symlink_skipped', message: 'The Pod file is a link, so it was skipped.' }
const FILE_UNREADABLE = { code: 'unreadable', message: 'The Pod file could not be read.' }
const TOO_LARGE = { code: 'too_large', message: 'The Pod file is too large.' }

/** Never fails. */
export async function loadProjectPods(root: string): Promise<ProjectPodsSnapshot> {
  const { folder = '', names = [], trouble } = await listPodFiles(root)
  const pods: ProjectPod[] = []
  const warnings: ProjectPodWarning[] = trouble ? [{ ...trouble, pod: null }] : []
  for (const name of names) {
    const stem = name.slice(0, -'.json'.length)
    const content = await readPodFile(join(folder, name))
    const found = typeof content === 'string' ? parsePod(content, stem) : content
    if (found && 'code' in found) warnings.push({ ...found, pod: stem })
    else if (found) pods.push(found)
  }
  warnings.push(...breakParentCycles(pods), ...verifierConflicts(pods))
  return { ok: true, pods, warnings }
}

async function listPodFiles(
  root: string,
): Promise<{ folder?: string; names?: string[]; trouble?: PodTrouble }> {
  let folder = await realpath(root).catch(() => '')
  if (!folder) return {}
  for (const step of ['nuvro', 'pods']) {
    folder = join(folder, step)
    const found = await lstat(folder).catch(() => null)
    if (found?.isSymbolicLink()) return { trouble: FOLDER_IS_LINK }
    if (!found?.isDirectory()) return {}
  }
  const entries = await readdir(folder).catch(() => null)
  if (!entries) return { trouble: FOLDER_UNREADABLE }
  const names = entries.filter(name => name.endsWith('.json')).sort()
  return { folder, names: names.slice(0, MAX_FILES), ...(names.length > MAX_FILES && { trouble: TOO_MANY }) }
}

/** Null for what is no file at all. */
async function readPodFile(path: string): Promise<string | PodTrouble | null> {
  try {
    // Opening a pipe would wait for its writer.
    const file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
    return await readOpenFile(file, path).finally(() => file.close())
  } catch (error) {
    if (codeOf(error) === 'EISDIR') return null
    return codeOf(error) === 'ELOOP' ? FILE_IS_LINK : FILE_UNREADABLE
  }
}

async function readOpenFile(file: FileHandle, path: string): Promise<string | PodTrouble | null> {
  const opened = await file.stat()
  if (!opened.isFile()) return null
  if (opened.size > MAX_BYTES) return TOO_LARGE
  // A link may have been put in the way since the folder was looked at.
  const [real, named] = await Promise.all([realpath(path), lstat(path)])
  if (real !== path || named.dev !== opened.dev || named.ino !== opened.ino) return FILE_IS_LINK
  const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(MAX_BYTES + 1) })
  return bytesRead > MAX_BYTES ? TOO_LARGE : buffer.toString('utf8', 0, bytesRead)
}
