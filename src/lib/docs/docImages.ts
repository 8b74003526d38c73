/** The pictures that a document names by a local path. */
import { realpath, stat } from 'node:fs/promises'
import { dirname, extname, isAbsolute } from 'node:path'
import { pathIsUnder } from '../base/files/pathIsUnder'
import { hasPictureSize, readDataUrl } from '../files/pictureData'
import type { ApprovedPaths } from '../security/approvedPaths'
import type { FileAccess } from '../security/fileAccess/fileAccess'
import type { FileAccessNeighbours } from '../security/fileAccess/neighbours'

const DOC_IMAGE_MIME: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
}

const SHOWN_BESIDE_DOCUMENT = /\.(?:png|jpe?g|gif|webp|svg|avif)$/i

export interface DocImageNeeds {
  approved: Pick<ApprovedPaths, 'loadApprovedFilePathsAsync' | 'sessionApprovedReadPaths'>
  fileAccess: Pick<FileAccess, 'isPathReadableAsync' | 'isSensitiveGenericFilePath'>
  docs: FileAccessNeighbours['docs']
}

/** Answers a data address; null for whatever is refused or fails. */
export function createDocImageReader({ approved, fileAccess, docs }: DocImageNeeds) {
  async function readDocImage(path: unknown): Promise<string | null> {
    if (typeof path !== 'string' || !isAbsolute(path) || !typeOf(path)) return null
    const real = await realpath(path)
    const type = typeOf(real)
    const mayShow = type && (await isDocImageReadableAsync(real, path)) && (await hasPictureSize(real))
    return mayShow ? readDataUrl(real, type) : null
  }

  /** A document that was opened by itself shows the pictures beside and below it. Nothing else there may be read. */
  async function isDocImageReadableAsync(real: string, asked: string): Promise<boolean> {
    if ([real, asked].some(path => fileAccess.isSensitiveGenericFilePath(path))) return false
    if (await fileAccess.isPathReadableAsync(real)) return true
    if (![real, asked].every(path => SHOWN_BESIDE_DOCUMENT.test(path))) return false
    await approved.loadApprovedFilePathsAsync()
    for (const path of approved.sessionApprovedReadPaths)
      if (docs.isMarkdownPath(path) && pathIsUnder(real, dirname(path)) && (await isPlainFile(path)))
        return true
    return false
  }

  return (path: unknown) => readDocImage(path).catch(() => null)
}

const typeOf = (path: string) => DOC_IMAGE_MIME[extname(path).toLowerCase()]

/** Still there, and not replaced by a link. */
const isPlainFile = (path: string): Promise<boolean> =>
  Promise.all([realpath(path), stat(path)]).then(
    ([real, found]) => real === path && found.isFile(),
    () => false,
  )
