/** What a page may list and read. A failure is part of the answer. */
import { dirname } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import { textOf } from '../../lib/base/json/fields'
import { indexFiles } from '../../lib/files/indexFiles'
import { listFolder } from '../../lib/files/listFolder'
import type { FilesNeighbours } from '../../lib/files/neighbours'
import { readPdfFile } from '../../lib/files/readPdfFile'
import { readTextFile } from '../../lib/files/readTextFile'
import { allowedPath } from '../../lib/security/fileAccess/allowedPath'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

export interface FileReadingNeeds {
  bridge: MainBridge
  fileAccess: Pick<FileAccess, 'isPathListableAsync' | 'isPathReadableAsync' | 'canonicalPathIsUnderAsync'>
  neighbours: FilesNeighbours
}

export function fileReadingFeature({ bridge, fileAccess, neighbours }: FileReadingNeeds): void {
  const { isPathListableAsync, isPathReadableAsync } = fileAccess

  bridge.handle('listDir', payload => {
    const path = textOf(payload?.dirPath)
    const parent = path && dirname(path)
    return allowedPath(path, isPathListableAsync)
      .then(listFolder)
      .then(
        files => ({ path, parent, files }),
        error => ({ path, parent, files: [], error: messageOf(error) }),
      )
  })

  bridge.handle('listMarkdownFiles', async payload => {
    const root = textOf(payload?.root)
    try {
      await allowedPath(root, isPathListableAsync)
      return { root, ...(await indexFiles(root, payload.all === true, neighbours)) }
    } catch (error) {
      return { root, files: [], error: messageOf(error) }
    }
  })

  bridge.handle('readFile', payload => {
    const path = textOf(payload?.filePath)
    return allowedPath(path, isPathReadableAsync)
      .then(readTextFile)
      .catch(error => ({ path, error: messageOf(error) }))
  })

  bridge.handle('readPdfFile', payload => {
    const [path, root] = [textOf(payload?.filePath), textOf(payload?.rootPath)]
    const refused = (error: string) => ({ ok: false, path, error })
    if (!path) return refused('invalid path')
    if (!root) return refused('invalid project root')
    return readPdfFile(path, root, fileAccess).catch(error => refused(messageOf(error)))
  })
}
