import { readdir } from 'node:fs/promises'
import type { DirListing } from '../../types'

/** Agents keep documents there that a person wants to read. */
export const KEPT_HIDDEN_FOLDERS: ReadonlySet<string> = new Set(['.nuvro', '.claude'])

export const isHiddenName = (name: string): boolean => name.startsWith('.') && !KEPT_HIDDEN_FOLDERS.has(name)

/** Folders first. A link counts as a file, wherever it leads. */
export async function listFolder(path: string): Promise<DirListing['files']> {
  return (await readdir(path, { withFileTypes: true }))
    .filter(({ name }) => !isHiddenName(name))
    .map(entry => ({ name: entry.name, isDir: entry.isDirectory() }))
    .sort((a, b) => Number(b.isDir) - Number(a.isDir) || a.name.localeCompare(b.name))
}
