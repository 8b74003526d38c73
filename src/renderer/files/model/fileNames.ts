/** Paths as the page sees them, and the names that a person may give a file. */
import { spelledAsTyped } from '../../../lib/base/text/spelledAsTyped'
import type { DirListing } from '../../../types'

const LONGEST_NAME = 200

export const NEW_FILE_KINDS = {
  markdown: { label: 'Markdown', ext: 'md' },
  text: { label: 'Text', ext: 'txt' },
  html: { label: 'HTML', ext: 'html' },
  json: { label: 'JSON', ext: 'json' },
} as const

export type NewFileKind = keyof typeof NEW_FILE_KINDS

export const withoutTrailingSlash = (path: string): string => path.replace(/(?<=.)\/$/, '')
export const pathIn = (folder: string, name: string): string => `${folder.replace(/\/$/, '')}/${name}`
export const folderOf = (path: string): string => path.replace(/[/\\][^/\\]*$/, '') || '/'
export const liesUnder = (path: string, root: string): boolean => path.startsWith(pathIn(root, ''))
export const extensionOf = (name: string): string => /\.([^./\\]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''

/** Without a leading dot: listings leave such files out, so nobody would see that the name is taken. */
export const safeFileName = (typed: string): string =>
  typed
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, '-')
    .replace(/^[.\s]+/, '')
    .slice(0, LONGEST_NAME)
    .replace(/[.\s]+$/, '')

/** An extension that was typed goes before the kind. "Notes 24.12" and "Dr. Brown" have none. */
export function newFileName(draft: string, kind: NewFileKind): string {
  const name = safeFileName(draft)
  return !name || /\.[a-z][\w-]*$/i.test(name) ? name : `${name}.${NEW_FILE_KINDS[kind].ext}`
}

/** As a Mac's disk sees it. */
export const isSameName = (one: string, other: string): boolean =>
  spelledAsTyped(one) === spelledAsTyped(other)

export function freeName(wanted: string, taken: DirListing['files']): string {
  let name = wanted
  for (let count = 2; taken.some(entry => isSameName(entry.name, name)); count++)
    name = wanted.replace(/(\.[^.]+)?$/, `-${count}$1`)
  return name
}
