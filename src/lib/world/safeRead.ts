/**
 * Bounded reads below a project's folder, whose files aren't trusted. No link is followed, and a file or folder that is
 * swapped while it is read is refused. Each function throws when it refuses.
 */
import { type BigIntStats, constants, type Dirent } from 'node:fs'
import { lstat, open, readdir, realpath } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import { demand, ifMissing } from '../base/errors'
import type { Fields } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { isSafeFileText } from './text'

export async function readWorldFile(root: string, file: string, maxBytes: number): Promise<Buffer> {
  const path = await pathSnapshot(root, file, 'file')
  // Without O_NONBLOCK, a pipe in the file's place would block a thread for ever.
  const handle = await open(file, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  try {
    const before = await handle.stat({ bigint: true })
    demand(isLoneFile(before) && identityOf(before) === path.at(-1), 'The file was replaced.')
    demand(before.size <= maxBytes, 'The file is too large.')
    const size = Number(before.size)
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(size + 1), 0, size + 1, 0)
    const after = await handle.stat({ bigint: true })
    const isUntouched = (['size', 'nlink', 'mtimeNs', 'ctimeNs'] as const).every(
      fact => after[fact] === before[fact],
    )
    demand(isUntouched && bytesRead === size, 'The file changed while it was read.')
    demand(String(await pathSnapshot(root, file, 'file')) === String(path), 'The file was replaced.')
    return buffer.subarray(0, size)
  } finally {
    // If this fails, the text has still been read.
    await handle.close().catch(() => {})
  }
}

export async function readWorldDirectory(root: string, directory: string): Promise<Dirent[]> {
  const path = await pathSnapshot(root, directory, 'folder')
  const entries = await readdir(directory, { withFileTypes: true })
  demand(String(await pathSnapshot(root, directory, 'folder')) === String(path), 'The folder was replaced.')
  return entries
}

/** A missing folder throws the system's own error, which differs from that for an unsafe one. */
export async function checkedDirectory(base: string, parts: readonly string[]): Promise<string> {
  let path = base
  for (const part of parts) {
    path = join(path, part)
    demand((await lstat(path)).isDirectory(), 'That is no real folder.')
  }
  return path
}

/** Null when the file doesn't exist. */
export async function readOptionalContextFile(
  directory: string,
  name: string,
  { maxBytes = 8192, root = directory } = {},
): Promise<string | null> {
  const bytes = await readWorldFile(root, join(directory, name), maxBytes).catch(ifMissing)
  if (!bytes) return null
  const text = strictText(bytes).replaceAll('\r\n', '\n')
  demand(isSafeFileText(text), 'The file holds control characters.')
  return text
}

export async function readWorldRecord(root: string, file: string, maxBytes: number): Promise<Fields> {
  const value: unknown = JSON.parse(strictText(await readWorldFile(root, file, maxBytes)))
  demand(isRecord(value), 'The file holds no record.')
  return value
}

export async function canonicalFolder(folder: string): Promise<string> {
  demand(isAbsolute(folder), 'A project’s path is absolute.')
  const real = await realpath(folder)
  demand((await lstat(real)).isDirectory(), 'That is no folder.')
  return real
}

export const folderIdentity = async (folder: string) => String(await pathSnapshot(folder, folder, 'folder'))

export const strictText = (bytes: Uint8Array) => new TextDecoder('utf-8', { fatal: true }).decode(bytes)

/** Device and inode of each folder from the root down to the target. */
async function pathSnapshot(root: string, target: string, kind: 'file' | 'folder'): Promise<string[]> {
  const below = relative(root, target)
  const parts = below ? below.split(sep) : []
  demand(!isAbsolute(below) && !parts.includes('..') && (below || kind === 'folder'), 'That lies outside.')
  const identities: string[] = []
  for (let depth = 0; depth <= parts.length; depth++) {
    const entry = await lstat(join(root, ...parts.slice(0, depth)), { bigint: true })
    const isSound = kind === 'file' && depth === parts.length ? isLoneFile(entry) : entry.isDirectory()
    demand(isSound, 'A link, or another kind of entry, lies on the path.')
    identities.push(identityOf(entry))
  }
  return identities
}

const isLoneFile = (entry: BigIntStats) => entry.isFile() && entry.nlink === 1n
const identityOf = ({ dev, ino }: BigIntStats) => `${dev}:${ino}`
