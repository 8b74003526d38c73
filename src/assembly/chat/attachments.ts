/** Files that go into a chat or come out of it: attachments, pictures, and links to files. */
import { join } from 'node:path'
import { type BrowserWindow, dialog, shell } from '../../../shell'
import { attachmentsFeature } from '../../features/chat/attachments'
import { localFilesFeature } from '../../features/files/localFiles'
import { type Attachments, createAttachments } from '../../lib/chat/attachments/attachments'
import { createDocImageReader } from '../../lib/docs/docImages'
import type { Areas } from '..'
import { fileAccessSlots } from '../slots'

export function assembleAttachments(areas: Areas): Attachments {
  const { dataFolder, files, machine } = areas.launch
  const { approved, approveReadPath, bridge, fileAccess, openWindows } = areas.security

  const attachments = createAttachments({
    imagesFolder: join(dataFolder, 'attachments', 'images'),
    sharedImagesFile: join(dataFolder, 'shared-images.json'),
    machine,
    queueFileWrite: files.queueFileWrite,
    isPathReadable: fileAccess.isPathReadableAsync,
    approveReadPath,
  })
  attachmentsFeature<BrowserWindow>({
    bridge,
    attachments,
    approveReadPath,
    dialog,
    windows: openWindows,
    fileOpenDialogOptions: areas.projects.folderDialogs.fileOpenDialogOptions,
  })
  localFilesFeature({
    bridge,
    fileAccess,
    approveReadPath,
    openPath: path => shell.openPath(path),
    readDocImage: createDocImageReader({ approved, fileAccess, docs: fileAccessSlots(areas).docs }),
  })
  return attachments
}
