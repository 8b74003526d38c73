/** Single files that a page names: one that was dropped on it, one that a chat links, one that a document shows. */
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import { textOf } from '../../lib/base/json/fields'
import { openViewableLocalFile } from '../../lib/files/openViewableLocalFile'
import type { ApproveReadPath } from '../../lib/security/fileAccess/approveReadPath'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

export interface LocalFilesNeeds {
  bridge: MainBridge
  fileAccess: Pick<FileAccess, 'approveReadRoot' | 'isSensitiveGenericFilePath'>
  approveReadPath: ApproveReadPath
  openPath: (path: string) => Promise<string>
  readDocImage: (path: unknown) => Promise<string | null>
}

export function localFilesFeature(needs: LocalFilesNeeds): void {
  const { bridge, fileAccess, approveReadPath, openPath, readDocImage } = needs

  bridge.handle('pathForFile', async payload => {
    const path = textOf(payload?.filePath)
    const found = isAbsolute(path) ? await stat(path).catch(() => null) : null
    if (found?.isDirectory()) await fileAccess.approveReadRoot(path)
    else if (found?.isFile()) await approveReadPath(path)
    else return ''
    return path
  })

  bridge.handle('openLocalFile', payload =>
    openViewableLocalFile(payload?.filePath, {
      openPath,
      isSensitive: path => fileAccess.isSensitiveGenericFilePath(path, { allowReadOnlyAttachments: true }),
    }),
  )

  bridge.handle('readDocImage', payload => readDocImage(payload?.path))
}
