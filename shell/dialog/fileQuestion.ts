/** What the person is to choose. The system's own file chooser and ours get the same question. */
import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, resolve } from 'node:path'

export interface FileFilter {
  name: string
  /** Extensions without a dot; "*" stands for any. */
  extensions: string[]
}

interface ChooserOptions {
  title?: string
  /** The folder to begin in, a file there, or just a file name. */
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
  /** Shown on macOS, whose own choosers have no title. */
  message?: string
}

export interface OpenDialogOptions extends ChooserOptions {
  /** The person chooses files, unless `openDirectory` is given. */
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[]
  /** Only applications from Apple's store need and get these bookmarks. */
  securityScopedBookmarks?: boolean
}

export interface OpenDialogReturnValue {
  canceled: boolean
  filePaths: string[]
}

export type SaveDialogOptions = ChooserOptions

export interface SaveDialogReturnValue {
  canceled: boolean
  /** Empty if the person cancelled. */
  filePath: string
}

export interface FileQuestion {
  choose: 'file' | 'folder' | 'new file'
  several: boolean
  mayCreateFolder: boolean
  title: string
  message: string
  buttonLabel: string
  filters: FileFilter[]
  folder: string
  /** What a new file is called unless the person changes it. */
  name: string
}

export async function openQuestion({
  properties = [],
  ...options
}: OpenDialogOptions): Promise<FileQuestion> {
  const choose = properties.includes('openDirectory') ? 'folder' : 'file'
  return {
    ...(await common(options, choose === 'folder' ? 'Open folder' : 'Open')),
    choose,
    several: properties.includes('multiSelections'),
    mayCreateFolder: properties.includes('createDirectory'),
  }
}

export async function saveQuestion(options: SaveDialogOptions): Promise<FileQuestion> {
  return { ...(await common(options, 'Save')), choose: 'new file', several: false, mayCreateFolder: true }
}

async function common(options: ChooserOptions, verb: string) {
  const { title = verb, message = '', buttonLabel = verb, filters = [], defaultPath = '' } = options
  const path = resolve(homedir(), defaultPath)
  const place = (await isFolder(path))
    ? { folder: path, name: '' }
    : { folder: dirname(path), name: basename(path) }
  return { title, message, buttonLabel, filters, ...place }
}

export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
